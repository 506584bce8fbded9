/** Controls that the space bar presses. */
const PRESSED = 'button, summary, [role="button"], [role="switch"], [role="checkbox"], [role="tab"], [role="treeitem"]';
/** Those whose arrow keys choose among them. */
const CHOSEN = '[type="radio"], [role="radio"], [role="tab"], [role="treeitem"]';

/** Where the keyboard has led, or a dialog that was answered by it. A click leaves the focus on its button, too. */
let reached: EventTarget | null = null;
document.addEventListener(
  'focusin',
  ({ target }) => (reached = target instanceof Element && target.matches(':focus-visible') ? target : null),
  true,
);
document.addEventListener('focusout', () => (reached = null), true);

export const isReachedByKeys = (target: EventTarget | null): boolean => target !== null && target === reached;

const isReached = (target: EventTarget | null, selector: string) =>
  isReachedByKeys(target) && (target as Element).matches(selector);

/** Whoever steers by keys presses it with the space bar, and moves no view. */
export const takesSpace = ({ target }: Event): boolean => isReached(target, `${PRESSED}, ${CHOSEN}, [type="checkbox"]`);
export const takesArrows = ({ target }: Event): boolean => isReached(target, CHOSEN);
