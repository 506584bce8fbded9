/** Running transfers by the ids that pages give them; a later one under the same id takes the place. */
const running = new Map<string, AbortController>();

/** Runs a transfer that `cancelTransfer` can end. */
export const cancellable = async <T>(id: string | undefined, run: (signal: AbortSignal) => Promise<T>): Promise<T> => {
  const abort = new AbortController();
  if (id) running.set(id, abort);
  try {
    return await run(abort.signal);
  } finally {
    if (id && running.get(id) === abort) running.delete(id);
  }
};

export const cancelTransfer = (id: string): void => running.get(id)?.abort();
