import { useElementSize, useEventListener } from '@vueuse/core';
import { computed, ref, shallowRef, type Ref } from 'vue';
import { keepInside, largestArea, pullHandle, zoomArea, type Area, type Handle } from '@/geometry/crop-frame';
import { followPointer } from '@/platform/follow-pointer';
import type { PictureViewControl } from '../studio/picture-view';

const MARGIN = 56;

/** A frame that stands still in the middle of the view, as large as there is room, while the picture moves below it. */
export function useCropFrame(
  view: Readonly<Ref<HTMLElement | null>>,
  picture: () => { width: number; height: number },
  /** Of the frame's sides, where it is fixed. */
  ratio: () => number | undefined,
) {
  const room = useElementSize(view);
  /** What the frame shows, in pixels of the picture. */
  const area = ref<Area>({ x: 0, y: 0, width: 1, height: 1 });
  /** While a handle is pulled, the picture stays and the frame follows the hand. */
  const held = shallowRef<{ scale: number; x: number; y: number }>();

  /** How the picture lies in the view. */
  const place = computed(() => {
    if (held.value) return held.value;
    const { x, y, width, height } = area.value;
    const middle = { x: room.width.value / 2, y: room.height.value / 2 };
    const fitting = Math.min((2 * (middle.x - MARGIN)) / width, (2 * (middle.y - MARGIN)) / height);
    const scale = Math.max(0.001, fitting);
    return { scale, x: middle.x - (x + width / 2) * scale, y: middle.y - (y + height / 2) * scale };
  });
  /** In pixels of the page. */
  const frame = computed(() => {
    const { scale, x, y } = place.value;
    const { x: left, y: top, width, height } = area.value;
    return { x: x + left * scale, y: y + top * scale, width: width * scale, height: height * scale };
  });

  const control = computed((): PictureViewControl => ({
    view: { scale: place.value.scale },
    fit: () => void (area.value = largestArea(picture(), area.value.width / area.value.height)),
    zoomTo: scale => void (area.value = zoomArea(area.value, place.value.scale / scale, picture())),
  }));

  function movePicture(event: PointerEvent): void {
    if (event.button) return;
    const start = { ...area.value };
    const { scale } = place.value;
    followPointer(event, ({ clientX, clientY }) => {
      const moved = { x: start.x - (clientX - event.clientX) / scale, y: start.y - (clientY - event.clientY) / scale };
      area.value = keepInside({ ...start, ...moved }, picture());
    });
  }

  function pull(event: PointerEvent, handle: Handle): void {
    const start = { ...area.value };
    held.value = place.value;
    const { scale } = place.value;
    followPointer(
      event,
      ({ clientX, clientY }) => {
        const [dx, dy] = [(clientX - event.clientX) / scale, (clientY - event.clientY) / scale];
        area.value = pullHandle(start, handle, dx, dy, picture(), ratio());
      },
      () => (held.value = undefined),
    );
  }

  useEventListener(
    view,
    'wheel',
    event => {
      event.preventDefault();
      area.value = zoomArea(area.value, Math.exp(event.deltaY * (event.deltaMode ? 0.05 : 0.002)), picture());
    },
    { passive: false },
  );

  return { area, place, frame, control, movePicture, pull };
}
