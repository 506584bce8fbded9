import { onScopeDispose, shallowRef, type Ref } from 'vue';

export const ROW_HEIGHT = 32;
/** A press that moves less is a click. */
const LEAST_WAY = 4;
const EDGE = 24;
const SCROLL_STEP = 8;

interface DragSteps<Row> {
  /** The pointer's height in the list, counted in rows. */
  move(row: Row, height: number): void;
  drop(row: Row): void;
  /** Runs at the end in any case. */
  end(): void;
}

/**
 * Moves rows of a scrolling list with the pointer. The list scrolls while the pointer is at its edge, and Escape takes
 * the row back.
 */
export function useRowDrag<Row>(list: Readonly<Ref<HTMLElement | null>>, { move, drop, end }: DragSteps<Row>) {
  const dragged = shallowRef<Row>();
  let gesture = new AbortController();
  function stop(): void {
    gesture.abort();
    if (dragged.value === undefined) return;
    dragged.value = undefined;
    end();
  }
  onScopeDispose(stop);

  function press(event: PointerEvent, row: Row): void {
    const isControl = event.target instanceof Element && event.target.closest('input, button');
    if (event.button !== 0 || isControl || !list.value) return;
    stop();
    gesture = new AbortController();
    const { signal } = gesture;
    const start = event.clientY;
    let y = start;

    const onMove = (next: PointerEvent) => {
      y = next.clientY;
      if (dragged.value !== undefined || Math.abs(y - start) < LEAST_WAY) return;
      dragged.value = row;
      follow();
    };
    /** Also while the pointer rests, since the list may scroll below it. */
    const follow = () => {
      if (signal.aborted) return;
      scrollAtEdge(y);
      move(row, heightInRows(y));
      requestAnimationFrame(follow);
    };
    const onUp = () => {
      if (dragged.value !== undefined) {
        move(row, heightInRows(y));
        drop(row);
        swallowNext('click');
      }
      stop();
    };
    window.addEventListener('pointermove', onMove, { signal });
    window.addEventListener('pointerup', onUp, { signal });
    window.addEventListener('pointercancel', stop, { signal });
    window.addEventListener('keydown', takeBack, { signal, capture: true });
  }

  function scrollAtEdge(y: number): void {
    const { top, bottom } = list.value!.getBoundingClientRect();
    if (y < top + EDGE) list.value!.scrollTop -= SCROLL_STEP;
    else if (y > bottom - EDGE) list.value!.scrollTop += SCROLL_STEP;
  }
  const heightInRows = (y: number) =>
    (y - list.value!.getBoundingClientRect().top + list.value!.scrollTop) / ROW_HEIGHT;

  function takeBack(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || dragged.value === undefined) return;
    event.stopImmediatePropagation();
    // Its release would clear the selection, and the pointer's would click.
    swallowNext('keyup', 2000);
    window.addEventListener('pointerup', () => swallowNext('click'), { once: true, capture: true });
    stop();
  }

  return { dragged, press };
}

/** Keeps one event that follows from those who listen to it. */
function swallowNext(name: 'click' | 'keyup', patience = 0): void {
  const swallow = (event: Event) => event.stopImmediatePropagation();
  window.addEventListener(name, swallow, { capture: true, once: true });
  setTimeout(() => window.removeEventListener(name, swallow, true), patience);
}
