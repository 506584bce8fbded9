const PAUSE = 500;

/** Does something hidden at every fifth of several quick clicks. */
export function onQuickClicks(act: () => void, wanted = 5): () => void {
  let count = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  return () => {
    clearTimeout(timer);
    count = (count + 1) % wanted;
    if (count === 0) act();
    else timer = setTimeout(() => (count = 0), PAUSE);
  };
}
