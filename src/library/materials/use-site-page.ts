/*
 * Connects the library with the material site that is embedded over it. Opening the site hides the
 * library, and a message from the site about changed materials makes the store reload the user's
 * own ones and then closes the page. The listener is set up when the composable is called, and
 * VueUse removes it together with the component.
 */
import { useEventListener } from '@vueuse/core';
import { delay } from '@/platform/async';
import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { openMaterialSite } from '@/project/open-material-site';
import { useEmbedPageStore } from '@/project/stores/embed-page-store';
import { isOfMaterialSite } from './material-site';
import { useMaterialStore } from './material-store';

const PAGE_STAYS = 1000;

/** The maker's material site, which lies over the library's dialog. There the user also makes materials. */
export function useSitePage() {
  const store = useMaterialStore();
  const messages = useMessageStore();
  const embedPage = useEmbedPageStore();

  // The library is hidden only if the site did open, so the user isn't left with neither of them.
  function openSite(path: string): void {
    if (openMaterialSite(path)) store.isLibraryShown = false;
  }

  async function importCustomMaterial(): Promise<void> {
    try {
      await checkLogin();
    } catch (error) {
      // A login that fails or is given up is only worth a warning, and the site isn't opened.
      return logger.warn('=> own material', error);
    }
    openSite('/add-material');
  }

  // The order matters: the list is fresh before the page goes away. If the update fails, the page
  // stays open and no success is shown.
  async function takeOwnMaterials(): Promise<void> {
    await store.updateUserCustomMaterial();
    await delay(PAGE_STAYS);
    embedPage.closeEmbedPage();
    messages.pushMessage({ type: 'success', contentI18nKey: 'v2_3.processing_module_processing' });
  }

  // Other frames and scripts post messages to the window too, so both the action and the origin of
  // the event are checked. News that arrives after the page was closed is ignored.
  useEventListener(window, 'message', (event: MessageEvent<{ action?: string }>) => {
    const isNews = event.data?.action === 'update-custom-material-list' && isOfMaterialSite(event);
    if (isNews && embedPage.embedPageVisible)
      takeOwnMaterials().catch((error: unknown) => logger.error('=> own materials', error));
  });

  return { openSite, importCustomMaterial };
}
