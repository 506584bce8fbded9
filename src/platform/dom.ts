export interface WantedElement {
  selector: string;
  /** Among several, the one whose "item-id" is this. */
  targetId?: string;
  /** In ms. */
  timeout?: number;
}

/** The element as soon as it is there, looked for in each frame; nothing when the time is over. */
export function waitForElement({
  selector,
  targetId,
  timeout = 3000,
}: WantedElement): Promise<HTMLElement | undefined> {
  const begin = performance.now();
  const find = () => {
    if (!targetId) return document.querySelector<HTMLElement>(selector) ?? undefined;
    const matches = [...document.querySelectorAll<HTMLElement>(selector)];
    return matches.findLast(element => element.getAttribute('item-id') === String(targetId));
  };
  return new Promise(resolve => {
    const look = () => {
      const found = find();
      if (found || performance.now() - begin > timeout) resolve(found);
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
}
