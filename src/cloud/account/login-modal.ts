/*
 * Lays an iframe with the account pages over the current page and takes it away again. The
 * container's id in the document is the record that a modal is open: opening does nothing when it
 * is found, closing does nothing when it is missing. While the modal is shown in window mode, the
 * framed page can report its height and have the close button hidden through messages. Closing
 * ends that listening and posts a message to this window, with the reason if one was given.
 */
import { PAGE_MODE, type PageMode } from './constants';
import './login-modal.css';

const CONTAINER_ID = 'passport-modal-container';
export const PREFETCH_ID = 'passport-prefetch-iframe';
const HEIGHT = 600;
const LEAST_HEIGHT = 520;
/** Room around the frame. */
const MARGIN = 10;

export interface ModalOptions {
  advertisement?: HTMLElement;
  advertisementPosition?: string;
  height?: number;
  loading?: boolean;
  adaptWindow?: boolean;
}

/** Ends the listening of the modal that is shown. */
let stopListening: (() => void) | undefined;

const box = (name: string, ...children: HTMLElement[]) => {
  const element = document.createElement('div');
  element.className = `passport-modal__${name}`;
  element.append(...children);
  return element;
};

/** The frame in its card, with the advertisement beside it. */
function layOut(frame: HTMLElement, isFull: boolean, options: ModalOptions) {
  const { advertisement, advertisementPosition, adaptWindow = false } = options;
  const content = box('content', frame);
  const close = document.createElement('button');
  close.type = 'button';
  close.className = 'passport-modal__close';
  close.textContent = '×';
  close.onclick = () => closeLoginModal('click-close-btn');
  const wrap = box('wrap', close, box('scroll', content));
  const area = box('advertisement');
  // Any position but right puts the advertisement on the left.
  const row = box('row', ...(advertisementPosition === 'right' ? [wrap, area] : [area, wrap]));
  const container = box('backdrop', row);
  container.id = CONTAINER_ID;
  container.classList.toggle('is-full', isFull);
  container.classList.toggle('has-advertisement', Boolean(advertisement));
  if (adaptWindow && !isFull) for (const part of [wrap, area]) part.style.maxHeight = 'calc(100vh - 20px)';
  if (advertisement) {
    advertisement.style.height = '100%';
    area.append(advertisement);
  }
  return { container, content, area, close };
}

/** Hides the frame until its page is there; gives the function that shows it earlier. */
function coverWhileLoading(frame: HTMLIFrameElement, content: HTMLElement): () => void {
  const image = box('loading');
  // Called by whichever comes first, the frame's load or its first usable height message. The
  // second call changes nothing, as the image is already gone.
  const show = () => {
    frame.style.visibility = '';
    image.remove();
  };
  frame.style.visibility = 'hidden';
  frame.onload = show;
  content.append(image);
  return show;
}

/** Shows the account service's pages over this one. */
export function openLoginModal(url: string, mode: PageMode, options: ModalOptions = {}): void {
  document.getElementById(PREFETCH_ID)?.remove();
  if (document.getElementById(CONTAINER_ID)) return;
  const { height = 0, loading = false } = options;
  const isFull = mode === PAGE_MODE.FULL_WIN;

  const frame = document.createElement('iframe');
  frame.src = url;
  frame.scrolling = 'no';
  frame.title = 'Account';
  const { container, content, area, close } = layOut(frame, isFull, options);
  const show = loading ? coverWhileLoading(frame, content) : undefined;
  // In full-window mode no height is set here. Otherwise the card is 10 pixels taller than the
  // frame: 600 gives 610.
  const resize = (size: number) => {
    if (isFull) return;
    frame.style.height = `${size}px`;
    content.style.height = area.style.height = `${size + MARGIN}px`;
  };
  resize(height || HEIGHT);

  const listen = ({ origin, data }: MessageEvent) => {
    // The url may be relative, so it is resolved against the page before its origin is compared.
    if (origin !== new URL(url, location.href).origin) return;
    if (data?.action === 'hide-modal-close' && data.from === 'qarro-passport-web') close.hidden = true;
    // A height given in the options wins: the page's reports are then ignored, and a covered frame
    // waits for its load.
    if (data?.action !== 'win-height-change' || height || !Number.isFinite(data.payload)) return;
    // A reported 300 becomes 520; 700 stays 700.
    resize(Math.max(LEAST_HEIGHT, data.payload));
    show?.();
  };
  if (mode === PAGE_MODE.WIN) {
    window.addEventListener('message', listen);
    stopListening = () => window.removeEventListener('message', listen);
  }
  document.body.append(container);
}

/** The page hears why it was closed; without a reason the user has signed in. */
export function closeLoginModal(reason?: 'click-close-btn'): void {
  const container = document.getElementById(CONTAINER_ID);
  if (!container) return;
  container.remove();
  stopListening?.();
  stopListening = undefined;
  window.postMessage({ action: 'close-passport-modal', reason }, location.origin);
}
