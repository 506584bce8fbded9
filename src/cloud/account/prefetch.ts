/*
 * Gets resources of the login pages into the browser early, in one of two ways. One asks the
 * service for lists of addresses and adds a link to the head for each; the other loads a page in a
 * hidden frame.
 */
import { logger } from '@/platform/logger';
import { sendHttp } from '@/platform/services/http';
import { PREFETCH_ID } from './login-modal';

/** Opens connections that the login pages will need, as the account service lists them. */
export async function openConnections(service: string): Promise<void> {
  // A failure is logged and goes no further, so callers needn't handle a rejection.
  try {
    const { data } = await sendHttp({ url: `${service}/preload/resources`, timeout: 30000 });
    const add = (addresses: string[] | undefined, set: (link: HTMLLinkElement, href: string) => void) =>
      addresses?.forEach(href => {
        const link = document.createElement('link');
        set(link, href);
        link.href = href;
        document.head.append(link);
      });
    add(data?.data?.['dns-prefetch'], link => (link.rel = 'dns-prefetch'));
    add(data?.data?.preconnect, link => Object.assign(link, { rel: 'preconnect', crossOrigin: 'anonymous' }));
    add(data?.data?.prefetch, (link, href) => {
      // Looked for anywhere in the address, so a query after the file name still matches:
      // app.js?v=1 is a script.
      const as = href.includes('.js') ? 'script' : href.includes('.css') ? 'style' : '';
      Object.assign(link, { rel: 'preload', as });
    });
  } catch (error) {
    logger.warn('=> preFetchSource', error);
  }
}

/** Has a hidden frame load what the login pages consist of. */
export function loadBeforehand(address: string): void {
  // The id lets `openLoginModal` remove this frame when it is called.
  const holder = document.createElement('div');
  holder.id = PREFETCH_ID;
  holder.style.cssText = 'position: fixed; visibility: hidden; width: 0; height: 0';
  const frame = document.createElement('iframe');
  frame.src = address;
  holder.append(frame);
  document.body.append(holder);
}
