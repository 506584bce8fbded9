import { h, type VNodeChild } from 'vue';
import { logger } from './logger';

type ShowMessage = (content: () => VNodeChild, options: { keepAliveOnHover: boolean; duration: number }) => unknown;

/** A toast whose text ends in a link to a page that opens in a window of its own. */
export function showMessageWithLink(
  show: ShowMessage,
  { text, linkText, linkHref }: { text: string; linkText: string; linkHref: string },
  options: { keepAliveOnHover?: boolean; duration?: number } = {},
): void {
  const attributes = { href: linkHref, target: '_blank', rel: 'noopener noreferrer', class: 'message-link' };
  try {
    show(() => h('span', [text, ' ', h('a', attributes, linkText)]), {
      keepAliveOnHover: true,
      duration: 5000,
      ...options,
    });
  } catch (error) {
    logger.error('show message with link failed', error);
  }
}
