import { debounce } from 'lodash-es';

/** Runs once after a burst of calls, with everything that they brought. `leading`: also at once at the first call. */
export function collecting<T>(run: (items: T[]) => void, delay: number, { leading = false } = {}): (item: T) => void {
  let items: T[] = [];
  const flush = debounce(
    () => {
      const collected = items;
      items = [];
      if (collected.length) run(collected);
    },
    delay,
    { leading, trailing: true },
  );
  return item => {
    items.push(item);
    flush();
  };
}
