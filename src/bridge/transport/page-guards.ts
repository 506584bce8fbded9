import { isSignInAddress } from '@/protocol/sign-in-address';
import { guardWindow } from './browser-guards';
import { config } from './config';
import { invoke, post } from './connection';

const watchForProcessManager = () => {
  window.addEventListener(
    'keydown',
    ({ ctrlKey, metaKey, shiftKey, code, repeat }) => {
      if ((ctrlKey || metaKey) && shiftKey && code === 'KeyI' && !repeat) post('TOGGLE_PROCESS_MANAGER');
    },
    { capture: true },
  );
};

const CLICKS = 5;
const CLICK_PAUSE = 300;

/** Five quick clicks with Ctrl and Shift open the developer tools of this view. */
const watchForDevTools = () => {
  let count = 0;
  let last = -Infinity;
  window.addEventListener(
    'click',
    event => {
      if (!event.shiftKey || !(event.ctrlKey || event.metaKey)) return;
      count = event.timeStamp - last < CLICK_PAUSE ? count + 1 : 1;
      last = event.timeStamp;
      if (count < CLICKS) return;
      count = 0;
      void invoke('TOGGLE_DEV_TOOL', { id: config.viewId, name: config.viewName });
    },
    { capture: true },
  );
};

const isForeign = (url: URL) => ['http:', 'https:', 'mailto:'].includes(url.protocol) && url.origin !== location.origin;

/** Foreign addresses open in the user's own browser, never in place of our page. */
const guardLinks = () => {
  const openWindow = window.open.bind(window);
  window.open = (address = '', target, features) => {
    const url = new URL(address, location.href);
    if (!isForeign(url) || isSignInAddress(url.href)) return openWindow(address, target, features);
    post('OPEN_LINK', url.href);
    return null;
  };
  window.addEventListener('click', event => {
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement);
    if (event.defaultPrevented || !link?.href || link.hasAttribute('download')) return;
    const url = new URL(link.href);
    if (!isForeign(url)) return;
    event.preventDefault();
    if (isSignInAddress(url.href)) openWindow(url.href);
    else post('OPEN_LINK', url.href);
  });
};

/** A file that is dropped where nothing takes it would replace the page. */
const guardDrops = () => {
  for (const name of ['dragover', 'drop'] as const)
    window.addEventListener(name, event => {
      if (event.defaultPrevented) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
};

/** Keeps the browser around the page out of the way. */
export const guardPage = (): void => {
  guardWindow();
  watchForProcessManager();
  watchForDevTools();
  guardLinks();
  guardDrops();
};
