import { useMessageStore } from '@/platform/message-store';
import { getDomain } from '@/platform/services/environment';
import { useNetwork } from '@/platform/use-network';
import { neighbours } from './neighbours';
import { useEmbedPageStore } from './stores/embed-page-store';

/** Shows a page of the maker's material site, for the current machine. Where that is out of reach, the user is told. */
export function openMaterialSite(path = ''): boolean {
  const { material } = getDomain().domain;
  if (!material || !useNetwork().isOnline.value) {
    useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'announcement.network_error' });
    return false;
  }
  const url = new URL(path, material);
  url.searchParams.set('power', [neighbours.device.currentPower ?? ''].flat().join(','));
  url.searchParams.set('device', neighbours.device.ext?.config.productID ?? '');
  useEmbedPageStore().openEmbedPage(url.href);
  return true;
}
