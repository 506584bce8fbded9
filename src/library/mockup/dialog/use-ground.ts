/*
 * Paints the area behind the scene in the ground colour of the active mockup item. A watcher
 * redraws it when the colour changes and also runs once at setup, and the background is cleared
 * when the component goes.
 */
import { onBeforeUnmount, watch } from 'vue';
import { GraphicsNode } from '@/canvas/scene';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { useMockupStore } from '../mockup-store';

const WIDEST = 10_000;

/** The scene has no edge: what surrounds it goes on in its colour. */
export function useGround(canvas: QCanvas): void {
  const store = useMockupStore();
  watch(
    () => store.activeItem?.ground,
    ground => {
      const { stage } = canvas.app;
      // Clearing comes before the check, so an item without a ground colour doesn't keep that of
      // the previous one.
      stage.clearBg();
      if (!ground) return;
      const [red, green, blue] = ground;
      // Packs the three channels into one number: 255, 128, 0 becomes 0xff8000.
      const backdrop = new GraphicsNode().beginFill((red << 16) | (green << 8) | blue).drawRect(0, 0, WIDEST, WIDEST);
      stage.updateBg(backdrop);
    },
    { immediate: true },
  );
  onBeforeUnmount(() => canvas.app.stage.clearBg());
}
