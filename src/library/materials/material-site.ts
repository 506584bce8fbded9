import { classifySender } from '@/platform/message-senders';
import { getDomain } from '@/platform/services/environment';
import { neighbours } from '@/project/neighbours';

/** A page of the maker's material site, for the current machine. Nothing where the site isn't offered. */
export function materialSiteUrl(path: string): string | undefined {
  const { material } = getDomain().domain;
  if (!material) return undefined;
  const url = new URL(path, material);
  url.searchParams.set('power', [neighbours.device.currentPower ?? ''].flat().join(','));
  url.searchParams.set('device', neighbours.device.ext?.config.productID ?? '');
  return url.href;
}

/** Only a frame that shows this site may change the user's materials. */
export function isOfMaterialSite(event: MessageEvent): boolean {
  const { material } = getDomain().domain;
  return Boolean(material) && classifySender(event) === 'registered' && event.origin === new URL(material!).origin;
}
