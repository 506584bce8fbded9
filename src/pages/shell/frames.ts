import { FRAME_PERMISSIONS, type FrameState, frameStyle } from '@/protocol/shell-page';

const frames = new Map<string, { element: HTMLIFrameElement; url: string }>();
/** The view that has come to the front last. */
let front = '';
let loaded: (id: string) => void = () => {};

export const onFrameLoaded = (listener: (id: string) => void): void => {
  loaded = listener;
};

const createElement = (id: string) => {
  const element = document.createElement('iframe');
  element.id = id;
  element.allow = FRAME_PERMISSIONS;
  return element;
};

/** The host has written the first frames into the page, so that they load at once. */
const findElement = (id: string) => [...document.querySelectorAll('iframe')].find(element => element.id === id);

/** Without an entry in the window's history: a mouse's back button would bring back a page that had crashed. */
const replacePage = (element: HTMLIFrameElement, url: string) => {
  if (element.contentWindow) element.contentWindow.location.replace(url);
  else element.src = url;
};

/**
 * A view keeps the keyboard as long as it can be reached; else it goes to the one in front. This page has no use for it,
 * but for a menu or a question. Whoever has it already notices nothing, so this is said whenever something has changed.
 * (To focus the element instead would take the cursor out of the view's field.)
 */
export const leadKeyboard = (): void => {
  const { activeElement } = document;
  const isOurs = activeElement && activeElement !== document.body && !(activeElement instanceof HTMLIFrameElement);
  if (isOurs) return;
  const holder = activeElement instanceof HTMLIFrameElement && !activeElement.inert ? activeElement : undefined;
  const next = holder ?? frames.get(front)?.element;
  if (next && !next.inert) next.contentWindow?.focus();
};

// When a frame has come while another program was in front, the browser gives this page the keyboard on returning. It is
// still at it while it tells of that.
window.addEventListener('focus', () => setTimeout(leadKeyboard));

export const setFrame = (state: FrameState): void => {
  const { id, url } = state;
  let frame = frames.get(id);
  if (!frame) {
    const element = findElement(id) ?? createElement(id);
    element.addEventListener('load', () => {
      leadKeyboard();
      loaded(id);
    });
    frame = { element, url: element.src };
    frames.set(id, frame);
  }
  const { element } = frame;
  element.style.cssText = frameStyle(state);
  element.inert = state.inert;
  if (frame.url !== url) {
    frame.url = url;
    replacePage(element, url);
  }
  if (!element.isConnected) document.body.append(element);
  leadKeyboard();
};

export const reloadFrame = (id: string): void => {
  const frame = frames.get(id);
  if (frame) replacePage(frame.element, frame.url);
};

export const removeFrame = (id: string): void => {
  frames.get(id)?.element.remove();
  frames.delete(id);
  leadKeyboard();
};

export const focusFrame = (id: string): void => {
  front = id;
  const element = frames.get(id)?.element;
  if (element && !element.inert) element.contentWindow?.focus();
};
