import { useMessageStore } from '@/platform/message-store';
import { CONNECT_TYPE } from '@/protocol/processing';
import type { TextKey } from '@/texts';
import { helpPage } from '@/platform/help-pages';

const LINK_TIME = 5000;

/** An error that leads on, if the deployment has such a page. Some texts make no sense without the link. */
export function showErrorWithLink(
  textI18nKey: TextKey,
  labelI18nKey: TextKey,
  page: string,
  onClick?: () => void,
  withoutLink = textI18nKey,
): void {
  const href = helpPage(page);
  const options = { duration: LINK_TIME, keepAliveOnHover: true };
  useMessageStore().pushMessage(
    href
      ? { type: 'error', options, render: { textI18nKey, link: { labelI18nKey, href, onClick } } }
      : { type: 'error', options, contentI18nKey: withoutLink },
  );
}

export const showWeakSignal = () =>
  showErrorWithLink('v2_4.weak_please_improve', 'v2_4.learn_more', '/doc/general/weaknetwork');

/** Below this the connection breaks now and then. */
export const WEAK_SIGNAL = -60;

/** Says what to do next, which depends on the way to the machine. */
export function showConnectFailure(type: CONNECT_TYPE | undefined, onHelp?: () => void): void {
  const failed = 'device.connect.connect_failed';
  if (type === CONNECT_TYPE.WIFI) {
    const page = '/doc/general/wificonnectionfail';
    showErrorWithLink('v2_3.persists_click_connection', 'v2_3.see_solutions_4', page, onHelp, failed);
    return;
  }
  const isCable = type === CONNECT_TYPE.USB || type === CONNECT_TYPE.SERIAL;
  const contentI18nKey = isCable ? 'v2_3.failed_please_reboot' : failed;
  useMessageStore().pushMessage({ type: 'error', contentI18nKey });
}
