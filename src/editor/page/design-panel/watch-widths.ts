/** Tells when one of the elements gets another width than it had when they were noted. */
export function watchWidths(onChange: () => void) {
  const noted = new WeakMap<Element, number>();
  const hasChanged = ({ target }: ResizeObserverEntry) =>
    target.isConnected && (target as HTMLElement).offsetWidth !== noted.get(target);
  const observer = new ResizeObserver(entries => {
    if (entries.some(hasChanged)) onChange();
  });
  return {
    note(elements: readonly HTMLElement[]): void {
      observer.disconnect();
      for (const element of elements) {
        noted.set(element, element.offsetWidth);
        observer.observe(element);
      }
    },
    stop: () => observer.disconnect(),
  };
}
