import type { FrameState } from '@/protocol/shell-page';

const frames = new Map<string, { element: HTMLIFrameElement; url: string }>();
let loaded: (id: string) => void = () => {};

export const onFrameLoaded = (listener: (id: string) => void): void => {
  loaded = listener;
};

export const setFrame = ({ id, url, bounds, visible, level, background }: FrameState): void => {
  let frame = frames.get(id);
  if (!frame) {
    const element = document.createElement('iframe');
    element.id = id;
    element.allow = 'clipboard-read; clipboard-write; fullscreen; camera; microphone; local-fonts; gamepad';
    element.addEventListener('load', () => loaded(id));
    frame = { element, url: '' };
    frames.set(id, frame);
  }
  const { element } = frame;
  Object.assign(element.style, {
    left: `${bounds.x}px`,
    top: `${bounds.y}px`,
    width: `${bounds.width}px`,
    height: `${bounds.height}px`,
    // A hidden frame keeps running, so it is never taken out of the page's layout.
    visibility: visible && bounds.height > 0 ? 'visible' : 'hidden',
    zIndex: String(level),
    background,
  });
  if (frame.url !== url) {
    frame.url = url;
    element.src = url;
  }
  if (!element.isConnected) document.body.append(element);
};

export const reloadFrame = (id: string): void => {
  const frame = frames.get(id);
  if (frame) frame.element.src = frame.url;
};

export const removeFrame = (id: string): void => {
  frames.get(id)?.element.remove();
  frames.delete(id);
};

export const focusFrame = (id: string): void => {
  frames.get(id)?.element.focus();
};
