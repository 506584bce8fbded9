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
  let stop = () => {};
  onScopeDispose(() => stop());

  function press(event: PointerEvent, row: Row): void {
    const isControl = event.target instanceof Element && event.target.closest('input, button');
    if (event.button !== 0 || isControl || !list.value) return;
    stop();
    const start = event.clientY;
    let y = start;
    let frame = 0;

    const follow = () => {
      const box = list.value!.getBoundingClientRect();
      const edge = y < box.top + EDGE ? -1 : y > box.bottom - EDGE ? 1 : 0;
      list.value!.scrollTop += edge * SCROLL_STEP;
      move(row, (y - box.top + list.value!.scrollTop) / ROW_HEIGHT);
      frame = requestAnimationFrame(follow);
    };
    const onMove = (next: PointerEvent) => {
      y = next.clientY;
      if (dragged.value !== undefined || Math.abs(y - start) < LEAST_WAY) return;
      dragged.value = row;
      follow();
    };
    const onUp = () => {
      const isDrag = dragged.value !== undefined;
      if (isDrag) {
        const box = list.value!.getBoundingClientRect();
        move(row, (y - box.top + list.value!.scrollTop) / ROW_HEIGHT);
        drop(row);
        swallowNext('click');
      }
      stop();
    };
    const onKey = (next: KeyboardEvent) => {
      if (next.key !== 'Escape' || dragged.value === undefined) return;
      next.stopImmediatePropagation();
      // Its release would clear the selection, and the pointer's would click.
      swallowNext('keyup', 2000);
      window.addEventListener('pointerup', () => swallowNext('click'), { once: true, capture: true });
      stop();
    };

    window.addEventListener('pointermove', onMove);
    window.addEventListener('pointerup', onUp);
    window.addEventListener('pointercancel', cancel);
    window.addEventListener('keydown', onKey, true);
    function cancel(): void {
      stop();
    }
    stop = () => {
      stop = () => {};
      cancelAnimationFrame(frame);
      window.removeEventListener('pointermove', onMove);
      window.removeEventListener('pointerup', onUp);
      window.removeEventListener('pointercancel', cancel);
      window.removeEventListener('keydown', onKey, true);
      if (dragged.value === undefined) return;
      dragged.value = undefined;
      end();
    };
  }

  return { dragged, press };
}

/** Keeps one event that follows from those who listen to it. */
function swallowNext(name: 'click' | 'keyup', patience = 0): void {
  const swallow = (event: Event) => event.stopImmediatePropagation();
  window.addEventListener(name, swallow, { capture: true, once: true });
  setTimeout(() => window.removeEventListener(name, swallow, true), patience);
}
