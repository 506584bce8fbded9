/**
 * The screens around this page speak to it by messages to themselves. What they say while the page still loads waits
 * until somebody listens.
 */
const waiting: MessageEvent[] = [];
let handler: ((event: MessageEvent) => void) | undefined;

const receive = (event: MessageEvent) => {
  if (handler) handler(event);
  else waiting.push(event);
};
const stop = () => window.parent.removeEventListener('message', receive);
window.parent.addEventListener('message', receive);
window.addEventListener('pagehide', stop);

/** Gives the function that ends it, for good. */
export const listenToParent = (handle: (event: MessageEvent) => void): (() => void) => {
  handler = handle;
  for (const event of waiting.splice(0)) handle(event);
  return stop;
};
