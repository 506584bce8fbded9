import { useEventListener, useResizeObserver } from '@vueuse/core';
import { computed, reactive, ref, watch, type Ref } from 'vue';
import { followPointer } from '@/platform/follow-pointer';

export const MAX_SCALE = 100;
/** Only a picture that is fitted into its area may be smaller. */
const MIN_SCALE = 0.25;
const MARGIN = 24;

interface Size {
  width: number;
  height: number;
}

/**
 * How a picture lies in an area of the page: `scale` pixels of the page for one of its own, its corner at x and y. Areas
 * of one size may share it.
 */
export const createPictureView = () =>
  reactive({ scale: 1, minScale: MIN_SCALE, x: 0, y: 0, isHand: false, isFitted: true });
export type PictureView = ReturnType<typeof createPictureView>;

/** The wheel zooms about the pointer; with the space bar, the middle button or the hand, a drag moves the picture. */
export function usePictureView(
  area: Ref<HTMLElement | null | undefined>,
  size: () => Size | undefined,
  view: PictureView = createPictureView(),
) {
  const isSpaceDown = ref(false);
  const isMoving = computed(() => isSpaceDown.value || view.isHand);

  function fit(): void {
    const [box, picture] = [area.value, size()];
    if (!box?.clientWidth || !picture?.width || !picture.height) return;
    const room = { width: box.clientWidth - 2 * MARGIN, height: box.clientHeight - 2 * MARGIN };
    view.scale = Math.min(room.width / picture.width, room.height / picture.height, MAX_SCALE);
    view.minScale = Math.min(MIN_SCALE, view.scale);
    view.x = (box.clientWidth - picture.width * view.scale) / 2;
    view.y = (box.clientHeight - picture.height * view.scale) / 2;
    view.isFitted = true;
  }

  function zoomTo(scale: number, at?: { x: number; y: number }): void {
    const box = area.value;
    const { x, y } = at ?? { x: (box?.clientWidth ?? 0) / 2, y: (box?.clientHeight ?? 0) / 2 };
    const next = Math.min(MAX_SCALE, Math.max(view.minScale, scale));
    view.x = x - ((x - view.x) * next) / view.scale;
    view.y = y - ((y - view.y) * next) / view.scale;
    view.scale = next;
    view.isFitted = false;
  }

  const place = (event: MouseEvent) => {
    const { left, top } = area.value!.getBoundingClientRect();
    return { x: event.clientX - left, y: event.clientY - top };
  };
  /** Where the pointer is, in pixels of the picture. */
  const toPicture = (event: MouseEvent) => {
    const { x, y } = place(event);
    return { x: (x - view.x) / view.scale, y: (y - view.y) / view.scale };
  };

  function move(event: PointerEvent): void {
    const start = { x: view.x - event.clientX, y: view.y - event.clientY };
    followPointer(event, ({ clientX, clientY }) => {
      view.x = start.x + clientX;
      view.y = start.y + clientY;
      view.isFitted = false;
    });
  }

  /** True when the press moves the picture, and so isn't one for a tool. */
  function startMove(event: PointerEvent, isIdle = false): boolean {
    if (event.button !== 1 && !((isMoving.value || isIdle) && event.button === 0)) return false;
    event.preventDefault();
    move(event);
    return true;
  }

  useResizeObserver(area as Ref<HTMLElement | null>, () => view.isFitted && fit());
  watch(size, () => fit(), { flush: 'post' });
  useEventListener(
    area as Ref<HTMLElement | null>,
    'wheel',
    event => {
      event.preventDefault();
      zoomTo(view.scale * Math.exp(-event.deltaY * (event.deltaMode ? 0.05 : 0.002)), place(event));
    },
    { passive: false },
  );
  /** Whoever steers by keys presses buttons with the space bar. */
  const takesSpace = () =>
    document.activeElement?.matches(
      'input:not([type=checkbox]), textarea, :is(button, input, [role="checkbox"], [role="switch"]):focus-visible',
    );
  useEventListener(document, 'keydown', event => {
    if (event.code !== 'Space' || takesSpace() || !area.value) return;
    event.preventDefault();
    isSpaceDown.value = true;
  });
  useEventListener(document, 'keyup', event => {
    if (event.code === 'Space') isSpaceDown.value = false;
  });
  // Another program hears of the release.
  useEventListener(window, 'blur', () => (isSpaceDown.value = false));

  return { view, fit, zoomTo, toPicture, startMove, isMoving };
}

/** What the buttons of a dialog steer. */
export interface PictureViewControl {
  /** `isHand`: any drag moves the picture. */
  view: { scale: number; minScale?: number; isHand?: boolean };
  fit(): void;
  zoomTo(scale: number): void;
}
