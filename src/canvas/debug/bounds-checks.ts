/*
 * Measures canvas elements in several ways and shows the results as path texts, console reports or
 * frames on the viewport. `createBoundsChecks` binds the routines to a getter that is asked again
 * at each call, so they follow the canvas that is open at that moment. The drawing routines read
 * boxes and outlines from the elements, while the comparison runs the measuring methods against
 * each other. `testPathDataStroke` needs no canvas.
 */
import { isEqualWith } from 'lodash-es';
import type { Bounds } from '@/geometry/bounds';
import { PathData } from '@/geometry/path-data';
import type { Rectangle, RectangleLike } from '@/geometry/rectangle';
import { POINT_TO_MM } from '../model/display-style';
import type { CanvasElement } from '../model/element';
import { calcObjsBounds } from '../model/element-set';
import { getMatrixWithin } from '../model/element-transform';
import { GraphicsNode, type SceneNode } from '../scene';
import { previewGraphics } from './preview-graphics';

/** What the checks need of the canvas that is open. */
export interface CheckedCanvas {
  viewport: SceneNode;
  selected: CanvasElement[];
  getViewportDisplayObjects(query?: unknown): CanvasElement[];
  getDisplaysBounds?(query: unknown): RectangleLike;
}

interface StrokedElement extends CanvasElement {
  getStrokeRealBounds?(): Bounds;
}

/**
 * Deviations must stay below this: 10 and 10.05 count as equal, 10 and 10.2 don't.
 */
const DIFFERENCE = 0.1;
/**
 * The name under which the next call finds the frames of the last one.
 */
const STROKE_CHECK = 'test_strokeRealBounds';

function boxPath({ x, y, width, height }: RectangleLike): string {
  const path = new PathData();
  path.rect(x, y, width, height);
  return path.toString();
}

/**
 * Reduces a rectangle to four plain numbers, so that a comparison doesn't depend on what else the
 * object carries.
 */
const pickBox = ({ x, y, width, height }: RectangleLike) => ({ x, y, width, height });
/**
 * Without the method the optional call ends the whole chain, and the result is `undefined` instead
 * of an error.
 */
const strokeBox = (element: StrokedElement): Rectangle | undefined => element.getStrokeRealBounds?.().getRectangle();

/** The box of elements, their fills, strokes and stroke boxes as path texts. */
function drawBounds({ viewport }: CheckedCanvas, elements: readonly CanvasElement[]) {
  // The texts can be joined without a separator, because each starts with a command letter; an
  // empty list gives ''.
  const pathOf = (write: (element: CanvasElement) => string) => elements.map(write).join('');
  // Works on a clone, so the path that `toPathData` handed out stays as it was whatever
  // `transform` does to its receiver.
  const outlineOf = (element: CanvasElement) =>
    element.toPathData().clone().transform(getMatrixWithin(element, element.parent));
  const boundsPath = boxPath(calcObjsBounds(elements, { withStroke: true, relativeObj: viewport }).getRectangle());
  const fillPath = pathOf(element => outlineOf(element).toString());
  const strokePath = pathOf(element => {
    // Only a missing width becomes 1; a width of 0 stays 0, as `??` lets it pass.
    const width = (element.displayStyle?.stroke?.width ?? 1) * POINT_TO_MM;
    return outlineOf(element).stroke({ width }).toString();
  });
  const strokeRealBoundsPath = pathOf(element => {
    const box = strokeBox(element);
    return box ? boxPath(box) : '';
  });
  const allCombinedPath = boundsPath + fillPath + strokePath + strokeRealBoundsPath;
  return { allCombinedPath, boundsPath, fillPath, strokePath, strokeRealBoundsPath };
}

interface Comparison {
  query?: string | string[];
  relativeObj?: SceneNode;
  compareMethods?: string[];
  useGroupBounds?: boolean;
  showLog?: boolean;
}

/** Measures in several ways and reports where the results differ. */
function compareMeasures(
  canvas: CheckedCanvas,
  { query = 'all', relativeObj = canvas.viewport, compareMethods, useGroupBounds, showLog }: Comparison,
): true {
  // The keys serve twice: `compareMethods` selects by them, and the log names each result with
  // them.
  const methods: Record<string, (elements: CanvasElement[]) => RectangleLike | undefined> = {
    calcObjsBounds: elements => calcObjsBounds(elements, { relativeObj }).getRectangle(),
    'canvas.getDisplaysBounds': elements => canvas.getDisplaysBounds?.(elements),
  };
  const compared = Object.entries(methods).filter(([name]) => !compareMethods || compareMethods.includes(name));
  // Answering `undefined` hands the decision back to lodash. That matters because the customizer
  // first receives the two whole boxes; `false` at that point would end the comparison before any
  // number is looked at.
  const isNear = (one: unknown, other: unknown) =>
    typeof one === 'number' && typeof other === 'number' ? Math.abs(one - other) < DIFFERENCE : undefined;
  const elements = canvas.getViewportDisplayObjects(query);
  // With `useGroupBounds` all elements are measured together as one group, otherwise each forms a
  // group of its own.
  for (const group of useGroupBounds ? [elements] : elements.map(element => [element])) {
    // A method without a result drops out here, such as `getDisplaysBounds` on a canvas that lacks
    // it.
    const results = compared.flatMap(([name, measure]) => {
      const box = measure(group);
      return box ? { name, box: pickBox(box) } : [];
    });
    // Each box is held against the first one, not against its neighbour: x values of 10, 10.09 and
    // 9.91 pass, although the last two are 0.18 apart. Without results `every` is true and
    // `results[0]` is never read.
    const isSame = results.every(({ box }) => isEqualWith(results[0].box, box, isNear));
    // A failed assertion only prints, so the loop goes on to the remaining groups.
    console.assert(isSame, `obj: ${group.map(({ id }) => id).join()}`);
    if (!isSame) console.log('The results differ:', results);
    if (showLog) console.log('testRes', results);
  }
  // Says that the run is through, not that the measures agree; differences stand in the console
  // alone.
  return true;
}

/** Frames the strokes of elements in red. */
function frameStrokes({ viewport }: CheckedCanvas, elements: readonly CanvasElement[]): SceneNode {
  // Removes the frames of the previous call first, so that repeated calls don't pile them up.
  viewport.getChildByName(STROKE_CHECK)?.destroy();
  const frames = new GraphicsNode().lineStyle(1, 0xff0000);
  frames.name = STROKE_CHECK;
  for (const element of elements) {
    const box = element.isStrokeStyleVisible() ? strokeBox(element) : undefined;
    if (!box) continue;
    // Converts both corners and takes the size from their difference, so the frame is drawn in the
    // viewport's own coordinates, in which its children are placed.
    const from = viewport.toLocal({ x: box.left, y: box.top });
    const to = viewport.toLocal({ x: box.right, y: box.bottom });
    frames.drawRect(from.x, from.y, to.x - from.x, to.y - from.y);
  }
  return viewport.addChild(frames);
}

/** Routines for the developer console that show and compare how elements are measured. */
export const createBoundsChecks = (getCanvas: () => CheckedCanvas) => ({
  testCalcObjsBounds: (elements: CanvasElement[]) => drawBounds(getCanvas(), elements),
  test_compareGetBoundsMethods: (options: Comparison = {}) => compareMeasures(getCanvas(), options),
  test_strokeRealBounds: (given?: CanvasElement[]) => {
    const canvas = getCanvas();
    // A selection goes before all displayed elements. `given` outranks both, even as an empty
    // list, because `??` passes on only null and undefined.
    const chosen = canvas.selected.length ? canvas.selected : canvas.getViewportDisplayObjects();
    return frameStrokes(canvas, given ?? chosen);
  },
});

/** Previews a bent line, stroked with every join and cap. */
export function testPathDataStroke({ autoOpen = true } = {}) {
  const path = 'M0,0L100,100L200,100';
  // Three joins times three caps make nine previews, and with `autoOpen`, which is on by default,
  // nine calls to open a window.
  const testcases = ['miter', 'round', 'bevel'].flatMap(join =>
    ['butt', 'round', 'square'].map(cap => {
      // Starts from a fresh path each time, so no stroke builds on the result of the one before.
      const stroke = new PathData().addString(path).stroke({ width: 10, join, cap }).toString();
      const title = `join:${join}, cap:${cap}`;
      return { join, cap, stroke, ...previewGraphics(path + stroke, { title, autoOpen }) };
    }),
  );
  return { path, testcases };
}
