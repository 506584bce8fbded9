import { useMessage } from 'naive-ui';
import { showMessageWithLink } from '@/platform/show-message-with-link';
import { t } from '@/texts';

const LOGIN_EXPIRED = 20101;

/** What My Space tells as short messages. */
export function useSpaceNotices() {
  const messages = useMessage();

  function handleError(error: unknown): void {
    const { code } = Object(error) as { code?: number | string };
    // The user is asked to sign in again.
    if (code === LOGIN_EXPIRED) return;
    const isOffline = code === 'ECONNABORTED' || code === 'ERR_NETWORK';
    messages.error(t(isOffline ? 'editor.v1_0.current_network_not' : 'editor.v1_0.unknown_error_please_2'));
  }

  function tellUnreadable(): void {
    const text = t('editor.alert.unrecognized_file');
    const linkHref = t('editor.alert.unrecognized_file_link_href');
    if (!URL.canParse(linkHref)) messages.error(text);
    else
      showMessageWithLink((content, options) => messages.error(content, options), {
        text,
        linkHref,
        linkText: t('canvas.message.learn_more'),
      });
  }

  return { messages, handleError, tellUnreadable };
}
