/*
 * Keeps one position for a draggable window and turns it into an inline style. Opening, changed
 * props, dragging and changes of size all end in the same function, which clamps the wanted place
 * to the body's rectangle, stores it and reports it if it differs. Coordinates are those of the
 * viewport throughout, so they fit both the pointer's and the fixed style's.
 */
import { useElementBounding, useElementSize } from '@vueuse/core';
import { computed, nextTick, onMounted, ref, watch } from 'vue';
import type { Ref } from 'vue';
import { followPointer } from '@/platform/follow-pointer';

interface PositionProps {
  x?: number;
  y?: number;
  draggable?: boolean;
  show?: boolean;
  draggablePositionCache?: boolean;
}

/**
 * In milliseconds. A hidden window is put back only after this, so one that still shows on its way
 * out doesn't jump.
 */
const LEAVE_TIME = 500;

/**
 * The end wins over the start. With a page from 0 to 1000, a width of 200 at 950 gives 800, but a
 * width of 1200 at 0 gives -200: the window then ends with the page and sticks out at its start.
 */
export const clampToPage = (at: number, start: number, end: number, size: number) =>
  Math.min(Math.max(at, start), end - size);

/** The place of a window that is dragged by its header and never leaves the page. */
export function useWindowPosition(
  frame: Ref<HTMLElement | null>,
  props: PositionProps,
  report: (position: { x: number; y: number }) => void,
) {
  const position = ref<{ x?: number; y?: number }>({ x: props.x, y: props.y });
  const body = ref<HTMLElement | null>(null);
  onMounted(() => (body.value = document.body));
  const size = useElementSize(frame, undefined, { box: 'border-box' });
  const page = useElementBounding(body);

  function place(x: number, y: number): void {
    const width = frame.value?.offsetWidth ?? 0;
    const height = frame.value?.offsetHeight ?? 0;
    const bounds = document.body.getBoundingClientRect();
    const next = {
      x: clampToPage(x, bounds.left, bounds.right, width),
      y: clampToPage(y, bounds.top, bounds.bottom, height),
    };
    // Ends the round trip when a caller writes the reported place back into the props: the watch
    // places the window again, finds nothing new and reports nothing.
    if (next.x === position.value.x && next.y === position.value.y) return;
    position.value = next;
    report(next);
  }

  // A window that grows, or a page that shrinks, could leave a part outside, so the current place
  // is clamped anew. A hidden window is left alone.
  watch([size.width, size.height, page.left, page.top, page.right, page.bottom], () => {
    const { x, y } = position.value;
    if (props.draggable && props.show && x !== undefined && y !== undefined) place(x, y);
  });

  function reset(moved: boolean): void {
    if (!props.draggable || !frame.value) return;
    // A cached place survives closing and opening, but gives way once the caller has given other
    // coordinates. It is still clamped again, as the page may have changed meanwhile.
    const kept = props.draggablePositionCache && !moved && typeof position.value.x === 'number';
    if (kept) return place(position.value.x!, position.value.y!);
    place(
      props.x ?? innerWidth / 2 - frame.value.offsetWidth / 2,
      props.y ?? innerHeight / 2 - frame.value.offsetHeight / 2,
    );
  }

  /** The given place that the window has taken last. One that comes while it is hidden waits for it. */
  let followed = { x: props.x, y: props.y };
  function follow(): void {
    const { x, y } = props;
    const moved = x !== followed.x || y !== followed.y;
    // Noted only while the frame exists. Otherwise coordinates given to a hidden window would
    // count as taken, and a cached place would win over them at the next opening.
    if (frame.value) followed = { x, y };
    reset(moved);
  }
  watch(
    () => [props.x, props.y, props.draggable, props.show] as const,
    async ([, , , show]) => {
      // The frame is only in the document after the redraw that shows it.
      await nextTick();
      // The check after the delay leaves a window alone that was opened again in the meantime.
      if (show) follow();
      else setTimeout(() => props.show || follow(), LEAVE_TIME);
    },
    { immediate: true },
  );

  function startDrag(event: PointerEvent): void {
    const pressed = event.target as Element;
    if (!props.draggable || event.button !== 0 || pressed.closest('button, a, input, textarea, [data-no-drag]')) return;
    const { x = 0, y = 0 } = position.value;
    // Where in the window it was pressed. With the window at 300 and the pointer at 350 this is
    // 50, so a pointer at 420 puts the window at 370.
    const offset = { x: event.clientX - x, y: event.clientY - y };
    // Also above a page that is embedded in this one.
    (event.currentTarget as HTMLElement).setPointerCapture(event.pointerId);
    followPointer(event, ({ clientX, clientY }) => place(clientX - offset.x, clientY - offset.y));
  }

  const style = computed(() => {
    const { x, y } = position.value;
    if (!props.draggable || x === undefined || y === undefined) return undefined;
    return { position: 'fixed', left: `${x}px`, top: `${y}px`, margin: '0' } as const;
  });

  return { position, style, startDrag };
}
