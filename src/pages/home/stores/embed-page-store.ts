/*
 * Holds the address and visibility of the overlay page and passes requests on to the instance
 * given to setInstance. Without an instance those requests do nothing.
 */
import { defineStore } from 'pinia';
import { ref } from 'vue';

/** What the overlay with a web page lets others do. */
export interface EmbedPageInstance {
  refresh(): void;
  getHistory(): void;
  stopInnerOpenModal(request: { action: string; key: string; origin: string }): void;
}

/** The web page that lies over the home page. */
export const useEmbedPageStore = defineStore('embedPageStore', () => {
  const embedPageVisible = ref(false);
  const embedPageUrl = ref('');
  let instance: EmbedPageInstance | null = null;
  let whenClosed: (() => void) | undefined;

  function setInstance(page: EmbedPageInstance | null): void {
    instance = page;
  }

  // A call while a page is open replaces both the address and the callback, so a callback belongs
  // to the page it came with.
  function openEmbedPage(url: string, onClose?: () => void): void {
    embedPageUrl.value = url;
    embedPageVisible.value = true;
    whenClosed = onClose;
  }

  function closeEmbedPage(): void {
    embedPageUrl.value = '';
    embedPageVisible.value = false;
    // Comes last, so a callback that opens another page isn't undone by this close.
    whenClosed?.();
  }

  return {
    embedPageVisible,
    embedPageUrl,
    setInstance,
    openEmbedPage,
    closeEmbedPage,
    refreshEmbedPage: () => instance?.refresh(),
    getEmbedPageHistory: () => instance?.getHistory(),
    stopInnerOpenModal: (request: { action: string; key: string; origin: string }) =>
      instance?.stopInnerOpenModal(request),
  };
});
