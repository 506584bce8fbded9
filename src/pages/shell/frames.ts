import { FRAME_PERMISSIONS, type FrameState, frameStyle } from '@/protocol/shell-page';

const frames = new Map<string, { element: HTMLIFrameElement; url: string }>();
/** The frame that the host gave the keyboard. */
let chosen: string | undefined;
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
 * The element may have the focus here and its frame not the keyboard: a new document doesn't have it yet, and another
 * frame's script may have taken it.
 */
const focusAgain = (element: HTMLElement) => {
  element.blur();
  element.focus();
};

/** A frame that had taken the keyboard for itself, a message's card say, leaves it to the page that it came from. */
const letGo = (element: HTMLElement, leave: () => void) => {
  const hadFocus = document.activeElement === element;
  leave();
  const next = hadFocus && chosen !== undefined ? frames.get(chosen)?.element : undefined;
  if (next && next !== element && !next.inert) focusAgain(next);
};

export const setFrame = (state: FrameState): void => {
  const { id, url } = state;
  let frame = frames.get(id);
  if (!frame) {
    const element = findElement(id) ?? createElement(id);
    element.addEventListener('load', () => {
      if (document.activeElement === element) focusAgain(element);
      loaded(id);
    });
    frame = { element, url: element.src };
    frames.set(id, frame);
  }
  const { element } = frame;
  element.style.cssText = frameStyle(state);
  if (state.inert && !element.inert) letGo(element, () => (element.inert = true));
  else element.inert = state.inert;
  if (frame.url !== url) {
    frame.url = url;
    replacePage(element, url);
  }
  if (!element.isConnected) document.body.append(element);
};

export const reloadFrame = (id: string): void => {
  const frame = frames.get(id);
  if (frame) replacePage(frame.element, frame.url);
};

export const removeFrame = (id: string): void => {
  const frame = frames.get(id);
  frames.delete(id);
  if (frame) letGo(frame.element, () => frame.element.remove());
};

export const focusFrame = (id: string): void => {
  chosen = id;
  const frame = frames.get(id);
  if (frame) focusAgain(frame.element);
};
