/*
 * Makes the entries of the canvas list, either for a new canvas or from stored ones. Stored layers
 * are used as they are; where they are missing, they are derived from the elements.
 */
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { DEFAULT_LAYER_COLOR, DEFAULT_LAYER_NAME } from '@/protocol/canvas-defaults';
import type { CanvasEntry } from './state';

/**
 * Takes a zero-based number: 0 gives the title `{panel}1`.
 */
export const makeCanvasData = (number: number): CanvasEntry => ({
  id: crypto.randomUUID(),
  title: `{panel}${number + 1}`,
  isHasCloseImg: false,
  hidden: false,
  groupData: {},
  layerData: {},
  currentLayer: DEFAULT_LAYER_COLOR,
});

/** The list entries of stored canvases. Elements without a layer get the default one. */
export function handleExportCanvasData(canvases: readonly CanvasRecord[]): CanvasEntry[] {
  return canvases.map(canvas => {
    const { id, title, displays = [], groupData = {} } = canvas;
    return {
      id,
      title,
      isHasCloseImg: Boolean(canvas.isHasCloseImg),
      hidden: Boolean(canvas.hidden),
      groupData,
      layerData: canvas.layerData ?? layersOf(displays),
      currentLayer: displays.at(-1)?.layerTag ?? DEFAULT_LAYER_COLOR,
    };
  });
}

/**
 * Writes the default layer into the given records themselves, not into copies. The caller reads
 * the last element's `layerTag` afterwards and so finds it filled in.
 */
function layersOf(displays: CanvasRecord['displays']): CanvasEntry['layerData'] {
  for (const display of displays)
    if (!display.layerTag) Object.assign(display, { layerTag: DEFAULT_LAYER_COLOR, layerColor: DEFAULT_LAYER_COLOR });
  // A set keeps the order of first appearance: tags red, blue, red give red order 1 and blue order
  // 2.
  const colors = [...new Set(displays.map(({ layerTag }) => layerTag as string))];
  return Object.fromEntries(
    colors.map((color, i) => [color, { name: DEFAULT_LAYER_NAME[color], order: i + 1, visible: true }]),
  );
}
