export interface JobOrders {
  pause(): Promise<unknown>;
  cancel(): Promise<unknown>;
  goOn(): Promise<unknown>;
}

/** Nothing when the question was closed without one. */
export type CancelAnswer = 'cancel' | 'go on' | undefined;

/**
 * Stops the beam first and asks then. The machine goes on only for whoever says so: a key pressed in haste leaves it
 * where it stands.
 */
export async function cancelAfterAsking(
  { pause, cancel, goOn }: JobOrders,
  { isRunning, ask }: { isRunning: boolean; ask: () => Promise<CancelAnswer> },
): Promise<void> {
  const failure = (isRunning ? pause() : Promise.resolve()).then(
    () => undefined,
    (error: unknown) => error ?? new Error('pause'),
  );
  const answer = await ask();
  if (answer === 'cancel') {
    await cancel();
    return;
  }
  const reason = await failure;
  if (reason) throw reason as Error;
  if (answer === 'go on' && isRunning) await goOn();
}
