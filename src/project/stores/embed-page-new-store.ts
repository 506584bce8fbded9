import { defineStore } from 'pinia';
import { ref } from 'vue';
import { getServiceSettings } from '@/platform/services/service-settings';
import { addParamsToUrl } from '@/platform/url';

/** The map designer: a web site that makes pictures of places for the drawing. */
export const useEmbedPageNewStore = defineStore('embedPageNewStore', () => {
  const embedPageVisible = ref(false);
  const embedPageUrl = ref('');
  return {
    embedPageVisible,
    embedPageUrl,
    /** Nothing when the deployment names no such site. */
    mapDesignerUrl: (): string => {
      const address = getServiceSettings().site?.mapDesigner;
      return address ? addParamsToUrl(address, { source: 'kvx', via: 'kvx' }) : '';
    },
    openEmbedPage(url: string): void {
      embedPageUrl.value = url;
      embedPageVisible.value = true;
    },
    /** With its address kept, the site goes on where it was left. */
    closeEmbedPage({ keepUrl = false } = {}): void {
      embedPageVisible.value = false;
      if (!keepUrl) embedPageUrl.value = '';
    },
  };
});
