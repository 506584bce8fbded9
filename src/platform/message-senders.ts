import { isMakerPage } from './services/service-settings';

/** Who sent a message: this page or the host's relay, a frame of our own, or a registered foreign frame. */
export type MessageSender = 'view' | 'frame' | 'registered';

interface RegisteredFrame {
  getWindow: () => Window | null | undefined;
  origin: string;
}

const registeredFrames = new Set<RegisteredFrame>();

/** Lets the page hear a foreign frame that it shows. Gives the function that ends it. */
export function registerMessageFrame(getWindow: RegisteredFrame['getWindow'], origin: string): () => void {
  const frame = { getWindow, origin };
  registeredFrames.add(frame);
  return () => registeredFrames.delete(frame);
}

/** Nothing for a sender that this page must not listen to. */
export function classifySender(event: MessageEvent): MessageSender | undefined {
  if (event.source === window) return 'view';
  // An event that a script made has neither source nor origin; a frame that is gone still has its origin.
  if (event.source === null && (event.origin === '' || event.origin === location.origin)) return 'view';
  if (event.origin === location.origin) return 'frame';
  for (const { getWindow, origin } of registeredFrames)
    if (event.source === getWindow() && event.origin === origin) return 'registered';
  return undefined;
}

/**
 * Whether one of our own pages has sent it, or one of the maker's that this page shows. Any address may lie behind a link
 * that is shown here: other web pages have no say in what a machine does.
 */
export function isFromUs(event: MessageEvent): boolean {
  const sender = classifySender(event);
  return sender === 'registered' ? isMakerPage(event.origin) : sender !== undefined;
}
