/*
 * Holds the addresses and visibility of two embedded web pages and passes requests on to the
 * panels that show them. Opening a page sets its address and then its visibility, which the panels
 * can follow. Calls in the other direction go through the panel refs, and they do nothing while a
 * panel is not mounted or lacks the method.
 */
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { generatorUrlToFile } from '@/platform/files/address-to-file';
import { getDomain } from '@/platform/services/environment';
import { getServiceSettings } from '@/platform/services/service-settings';
import { addParamsToUrl } from '@/platform/url';
import { useImportStore } from './import-store';

interface PagePanel {
  getHistory?(): unknown;
  refresh?(): void;
  stopInnerOpenModal?(argument: unknown): void;
}

/** The panels set these when they are mounted. */
export const embedPagePanel = shallowRef<PagePanel | null>(null);
export const vivraPanel = shallowRef<PagePanel | null>(null);

/** Web pages that the editor shows. */
export const useEmbedPageStore = defineStore('embedPageStore', () => {
  const embedPageVisible = ref(false);
  const embedPageUrl = ref('');
  const vivraVisible = ref(false);
  const vivraUrl = ref('');

  // Gives an empty string when the settings name no such site. A path with a leading slash
  // replaces the path of the base, so '/all' on a base ending in '/x/y' leads to '/all', not
  // '/x/y/all'.
  const siteUrl = (page: 'projects' | 'designs', path: string, query: Record<string, string> = {}): string => {
    const base = getServiceSettings().site?.[page];
    return base ? addParamsToUrl(new URL(path, base).href, query) : '';
  };

  function openEmbedPage(url: string): void {
    embedPageUrl.value = url;
    embedPageVisible.value = true;
  }

  return {
    embedPageVisible,
    embedPageUrl,
    vivraVisible,
    vivraUrl,
    openEmbedPage,
    closeEmbedPage(): void {
      embedPageUrl.value = '';
      embedPageVisible.value = false;
    },
    openVivraPage(url?: string): void {
      // Only a missing address leads to the home page; an empty string is taken as given.
      vivraUrl.value = url ?? siteUrl('projects', '/imagora/home', { enter: 'kvx' });
      vivraVisible.value = true;
    },
    // The address stays, unlike in closeEmbedPage, which clears it.
    closeVivraPage(): void {
      vivraVisible.value = false;
    },
    getEmbedPageHistory(): void {
      embedPagePanel.value?.getHistory?.();
      // This panel is asked only while its page is shown, whereas refreshing and closing inner
      // dialogs reach both panels regardless.
      if (vivraVisible.value) vivraPanel.value?.getHistory?.();
    },
    refreshEmbedPage(): void {
      embedPagePanel.value?.refresh?.();
      vivraPanel.value?.refresh?.();
    },
    stopInnerOpenModal(argument?: unknown): void {
      embedPagePanel.value?.stopInnerOpenModal?.(argument);
      vivraPanel.value?.stopInnerOpenModal?.(argument);
    },
    async importImage(request: { url: string; source?: string; traceInfo?: unknown }): Promise<void> {
      const { url, source, traceInfo = {} } = request;
      // If the file can't be fetched, the rejection goes to the caller and no import begins.
      const file = await generatorUrlToFile(url);
      await useImportStore().openImage({ file, resourceOrigin: source, traceInfo, source });
    },
    openDesignsPage(): void {
      const list = { openFrom: 'kvx', types: 'designs', sortType: 'hottest', page: '1' };
      // The list query matters only outside production, where the projects site stands in for the
      // designs page.
      openEmbedPage(
        getDomain().isProdEnv ? siteUrl('designs', '/editor/left/designs') : siteUrl('projects', '/all', list),
      );
    },
  };
});
