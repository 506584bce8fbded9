import { watch } from 'vue';
import { PROCESSING_EVENT } from '@/protocol/processing';

const REST = 600;

/**
 * What sets a machine in motion stands where its brake stood. A hand that is on its way to that must not hit it, whoever
 * has stopped the machine meanwhile. It counts when it was pressed, since a busy page may hear of it much later.
 */
export function restAfterChange(shown: () => unknown) {
  let changedAt = -Infinity;
  watch(shown, () => (changedAt = performance.now()), { flush: 'sync' });
  return ({ detail, timeStamp }: MouseEvent): boolean => detail < 2 && timeStamp - changedAt > REST;
}

const DOUBLE_CLICK = 500;

/** Cancel comes where Start was: the second half of a double click there doesn't mean it. */
export function cancelAfterStart() {
  const shownAt = performance.now();
  return ({ detail, timeStamp }: MouseEvent): boolean => detail !== 2 || timeStamp - shownAt > DOUBLE_CLICK;
}

export interface JobOrders {
  pause(): Promise<unknown>;
  cancel(): Promise<unknown>;
  goOn(): Promise<unknown>;
}

/** Nothing when the question was closed without one. */
export type CancelAnswer = 'cancel' | 'go on' | undefined;

/**
 * Stops the beam first and asks then. The machine goes on only for whoever says so: a key pressed in haste leaves it
 * where it stands. Its state is what it said last: an order to continue may have gone out since, here or in another view,
 * so only a machine that waits for its own button is left alone.
 */
export async function cancelAfterAsking(
  { pause, cancel, goOn }: JobOrders,
  { status, ask }: { status: () => unknown; ask: () => Promise<CancelAnswer> },
): Promise<void> {
  let failure: Promise<unknown> | undefined;
  const pauseNow = () => {
    failure = pause().then(
      () => undefined,
      (error: unknown) => error ?? new Error('pause'),
    );
  };
  if (status() !== PROCESSING_EVENT.BEFORE_START) pauseNow();
  // It may begin only while the question is there, which covers the button that would stop it.
  const runs = () => status() === PROCESSING_EVENT.START_PROCESS;
  const stopWatching = watch(runs, isRunning => isRunning && pauseNow(), { flush: 'sync' });
  const answer = await ask();
  stopWatching();
  if (answer === 'cancel') {
    await cancel();
    return;
  }
  const reason = await failure;
  // Also when the machine couldn't hear of the pause: it would stand still once it is back.
  if (answer === 'go on') await goOn();
  else if (reason) throw reason as Error;
}
