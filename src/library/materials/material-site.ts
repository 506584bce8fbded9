import { classifySender } from '@/platform/message-senders';
import { getDomain } from '@/platform/services/environment';

/** Only a frame that shows this site may change the user's materials. */
export function isOfMaterialSite(event: MessageEvent): boolean {
  const { material } = getDomain().domain;
  return Boolean(material) && classifySender(event) === 'registered' && event.origin === new URL(material!).origin;
}
