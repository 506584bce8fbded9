import { debounce } from 'lodash-es';

/** Several focus and mouse events of one click count once. */
const ONE_FRAME = 16.7;

const isPageElement = (target: unknown): target is Element =>
  target instanceof HTMLElement || target instanceof SVGElement;

interface FocusMoves {
  /** The keys go to the element now: it has the focus, or was pressed where nothing has it. */
  move(element: Element | null): void;
  /** What had the focus is no longer in the page, and nothing else has got it. */
  lose(): void;
}

/** Tells where focus and presses lead, a frame later; `applyNow` tells at once what is still to come. */
export function followFocus({ move, lose }: FocusMoves): { applyNow: () => void } {
  let pressed: Element | null = null;

  /** `left` has lost the focus to nothing else. */
  const evaluate = debounce((left: EventTarget | null) => {
    const lastPressed = pressed;
    pressed = null;
    const { activeElement: focused } = document;
    if (isPageElement(left)) {
      if (!left.isConnected) return lose();
      if (!(focused instanceof HTMLIFrameElement)) return move(left.parentElement);
    }
    move(focused === document.body && lastPressed ? lastPressed : focused);
  }, ONE_FRAME);

  document.addEventListener(
    'mousedown',
    ({ target }) => {
      pressed = isPageElement(target) ? target : null;
      evaluate(null);
    },
    true,
  );
  document.addEventListener('focusout', ({ target, relatedTarget }) => evaluate(relatedTarget ? null : target), true);
  document.addEventListener('focusin', () => evaluate(null), true);
  return { applyNow: () => void evaluate.flush() };
}
