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

const DIFFERENCE = 0.1;
const STROKE_CHECK = 'test_strokeRealBounds';

function boxPath({ x, y, width, height }: RectangleLike): string {
  const path = new PathData();
  path.rect(x, y, width, height);
  return path.toString();
}

/** Routines for the developer console that show and compare how elements are measured. */
export function createBoundsChecks(getCanvas: () => CheckedCanvas) {
  const strokeBox = (element: StrokedElement): Rectangle | undefined => element.getStrokeRealBounds?.().getRectangle();

  return {
    /** The box of elements, their fills, strokes and stroke boxes as path texts. */
    testCalcObjsBounds(elements: CanvasElement[]) {
      const { viewport } = getCanvas();
      const bounds = calcObjsBounds(elements, { withStroke: true, relativeObj: viewport });
      const boundsPath = boxPath(bounds.getRectangle());
      const outlineOf = (element: CanvasElement) =>
        element.toPathData().clone().transform(getMatrixWithin(element, element.parent));
      const fillPath = elements.map(element => outlineOf(element).toString()).join('');
      const strokePath = elements
        .map(element => {
          const width = (element.displayStyle?.stroke?.width ?? 1) * POINT_TO_MM;
          return outlineOf(element).stroke({ width }).toString();
        })
        .join('');
      const strokeRealBoundsPath = elements
        .map(strokeBox)
        .map(box => (box ? boxPath(box) : ''))
        .join('');
      const allCombinedPath = boundsPath + fillPath + strokePath + strokeRealBoundsPath;
      return { allCombinedPath, boundsPath, fillPath, strokePath, strokeRealBoundsPath };
    },

    /** Measures in several ways and reports where the results differ. */
    test_compareGetBoundsMethods({
      query = 'all',
      relativeObj = getCanvas().viewport,
      compareMethods,
      useGroupBounds = false,
      showLog = false,
    }: {
      query?: string | string[];
      relativeObj?: SceneNode;
      compareMethods?: string[];
      useGroupBounds?: boolean;
      showLog?: boolean;
    } = {}): true {
      const canvas = getCanvas();
      const methods: Record<string, (elements: CanvasElement[]) => RectangleLike | undefined> = {
        calcObjsBounds: elements => calcObjsBounds(elements, { relativeObj }).getRectangle(),
        'canvas.getDisplaysBounds': elements => canvas.getDisplaysBounds?.(elements),
      };
      const elements = canvas.getViewportDisplayObjects(query);
      for (const group of useGroupBounds ? [elements] : elements.map(element => [element])) {
        const results = Object.entries(methods)
          .filter(([name]) => !compareMethods || compareMethods.includes(name))
          .map(([name, measure]) => ({ name, box: measure(group) }))
          .filter(({ box }) => box);
        const [first, ...others] = results;
        const same = others.every(({ box }) =>
          isEqualWith(pickBox(first.box!), pickBox(box!), (a: unknown, b: unknown) =>
            typeof a === 'number' && typeof b === 'number' ? Math.abs(a - b) < DIFFERENCE : undefined,
          ),
        );
        console.assert(same, `obj: ${group.map(({ id }) => id).join()}`);
        if (!same) console.log('The results differ:', results);
        if (showLog) console.log('testRes', results);
      }
      return true;
    },

    /** Frames the strokes of elements in red. */
    test_strokeRealBounds(given?: CanvasElement[]): SceneNode {
      const canvas = getCanvas();
      const { viewport, selected } = canvas;
      const elements = given ?? (selected.length ? selected : canvas.getViewportDisplayObjects());
      viewport.getChildByName(STROKE_CHECK)?.destroy();
      const frames = new GraphicsNode().lineStyle(1, 0xff0000);
      frames.name = STROKE_CHECK;
      for (const element of elements) {
        const box = element.isStrokeStyleVisible() ? strokeBox(element) : undefined;
        if (!box) continue;
        const from = viewport.toLocal({ x: box.left, y: box.top });
        const to = viewport.toLocal({ x: box.right, y: box.bottom });
        frames.drawRect(from.x, from.y, to.x - from.x, to.y - from.y);
      }
      return viewport.addChild(frames);
    },
  };
}

const pickBox = ({ x, y, width, height }: RectangleLike) => ({ x, y, width, height });

/** Previews a bent line, stroked with every join and cap. */
export function testPathDataStroke({ autoOpen = true } = {}) {
  const path = 'M0,0L100,100L200,100';
  const testcases = ['miter', 'round', 'bevel'].flatMap(join =>
    ['butt', 'round', 'square'].map(cap => {
      const stroke = new PathData().addString(path).stroke({ width: 10, join, cap }).toString();
      const title = `join:${join}, cap:${cap}`;
      return { join, cap, stroke, ...previewGraphics(path + stroke, { title, autoOpen }) };
    }),
  );
  return { path, testcases };
}
