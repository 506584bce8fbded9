import { useMessageStore } from '@/platform/message-store';

const PAUSE = 50;
let lastWork = -Infinity;

/** Ends with the next press: what that does must find the step done. */
const pause = (): Promise<void> =>
  new Promise(resolve => {
    const presses = new AbortController();
    const end = () => {
      clearTimeout(timer);
      presses.abort();
      resolve();
    };
    const timer = setTimeout(end, PAUSE);
    const options = { capture: true, signal: presses.signal };
    for (const press of ['keydown', 'pointerdown']) window.addEventListener(press, end, options);
  });

/** A step that may take a moment: a notice is shown, and the page gets the time to draw it. */
export class BaseLoading {
  currentKey = String(Date.now());

  openLoading(): void {
    this.currentKey = String(Date.now());
    useMessageStore().pushMessage({
      key: this.currentKey,
      type: 'loading',
      contentI18nKey: 'device.status.loading',
      options: { duration: 0 },
    });
  }

  closeLoading(): void {
    useMessageStore().destroyMessage({ key: this.currentKey, immediateClose: true });
    lastWork = performance.now();
  }

  /** In a burst of steps the notice is there already: only the first one waits. */
  protected async showLoading(): Promise<void> {
    this.openLoading();
    if (performance.now() - lastWork > PAUSE) await pause();
  }
}
