import { fromLibraryCommandList } from '@/geometry/library-commands';
import { PathData } from '@/geometry/path-data';
import { toLibraryPath } from '@/geometry/path-operations';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { PaintType } from '../enums';
import { GraphicsNode, ShapePath } from '../scene';
import { deepCopy } from './deep-copy';
import { POINT_TO_MM } from './display-style';
import type { CanvasElement, StrokeDisplay } from './element';
import { createDisplayByType } from './kinds';
import type { ElementRecord } from './record';
import { hasStrokeMask } from './stroke-line';

/** Larger paths are drawn smaller and enlarged again. */
const LARGEST_STROKE_PATH = 6000;

/** Builds the path that draws the element's stroke, from the outline as it is seen: scaled and skewed, not turned. */
export function buildStrokeDisplay(element: CanvasElement, extra?: ElementRecord): void {
  const previous = element.strokeDisplay;
  const { parentBounds, toParentPosition } = previous ?? {};
  previous?.destroy();

  const base = element.calcStrokePathMatrix();
  const dPath = element.toPathData({ useOutline: true }).clone().transform(base).toString();
  element.strokeBaseMatrix = base;
  const display = createDisplayByType(DISPLAY_TYPE.PATH) as StrokeDisplay | undefined;
  if (!display) return;

  display.setSharedFillTexture(() => element.getSharedFillTexture() ?? undefined);
  display.setSharedStrokeTexture(() => element.getSharedStrokeTexture() ?? undefined);
  if (element.useParentBoundForGradient) {
    display.parentBounds = element.parentBounds ?? element.parent?.getLocalBounds() ?? null;
    display.toParentPosition = element.toParentPosition ?? element.position.clone();
  }
  if (parentBounds) display.parentBounds = parentBounds;
  if (toParentPosition) display.toParentPosition = toParentPosition;

  display.owner = element;
  display.useStrokeDisplay = false;
  display.parseJSON({
    dPath,
    viewType: element.viewType,
    stroke: deepCopy(element.displayStyle?.stroke),
    fill: { paintType: PaintType.COLOR, visible: false },
    ...extra,
    maxSize: LARGEST_STROKE_PATH,
  });
  display.name = 'stroke-display';
  display.interactive = false;
  element.strokeSelfMatrix = display.localTransform.clone();
  element.strokeDisplay = display;
  element.setStrokeMask();
  element.syncOutlineDisplayTransform();
}

/** Strokes inside and outside the outline are drawn on it at twice their width; the mask cuts one half away. */
export function buildStrokeMask(element: CanvasElement, display: StrokeDisplay): void {
  const stroke = element.displayStyle?.stroke;
  if (!stroke || !hasStrokeMask(display, stroke.alignment)) return;
  const data = display.toPathData();
  if (!data.commands.length) return;

  const { fillRule } = element as { fillRule?: string };
  const outline = toLibraryPath({ path: { data, fillRule } });
  const shape = new ShapePath();
  try {
    // Without overlaps, the even-odd rule shows what the path's own rule does.
    outline.simplify();
    const simple = PathData.fromCommands(fromLibraryCommandList(outline.toCmds()));
    if (stroke.alignment === 1) {
      // Of the whole path: lines in it that enclose nothing are no longer in the simple one.
      const { minX, minY, maxX, maxY } = data.getApproximateBounds().bounds;
      const margin = 1 + (stroke.width ?? 1) * (stroke.miterLimit ?? 4) * POINT_TO_MM;
      shape.rect(minX - margin, minY - margin, maxX - minX + 2 * margin, maxY - minY + 2 * margin);
    }
    simple.runOn({ path: shape });
  } finally {
    outline.delete();
  }
  display.mask = display.addChild(new GraphicsNode().beginFill(0xffffff).drawShape(shape));
}
