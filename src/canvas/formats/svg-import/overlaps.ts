import type { PathData } from '@/geometry/path-data';
import type { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import { isPaintVisible, POINT_TO_MM } from '../../model/display-style';
import type { DisplayStyle } from '../../model/record';
import { areaOf, boxOf, combineAreas, rectangleArea } from './areas';

/** Where so many parts lie close together, nobody looks through them one by one. */
const MOST_TESTS = 300;
/** Of the smaller box; shapes side by side may share a hair. */
const LEAST_OVERLAP = 0.01;

const areOver = (one: Rectangle, other: Rectangle) =>
  one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom;

function paintedAreas(element: SceneElement, scale: number): PathData[] {
  if (element.type === DISPLAY_TYPE.BITMAP)
    return [rectangleArea(element.getLocalBounds()).transform(element.localTransform)];
  const { fill, stroke } = element.displayStyle as DisplayStyle;
  const outline = element.toPathData().clone().transform(element.localTransform);
  const areas: PathData[] = [];
  if (isPaintVisible(fill)) areas.push(areaOf(outline, (element as { fillRule?: string }).fillRule ?? 'nonzero'));
  if (isPaintVisible(stroke)) {
    const { width = 1, cap, join, miterLimit } = stroke!;
    const line = outline.clone().stroke({ width: (width * POINT_TO_MM) / scale, cap, join, miterLimit });
    areas.push(areaOf(line, 'nonzero'));
  }
  return areas;
}

/**
 * Whether some elements of a group lie over others. If one can see through the group as a whole, a browser hides what lies
 * below; on the canvas each element is as opaque as the group, and shows those below. `scale` is how long a unit is in mm.
 */
export function hasOverlaps(elements: readonly SceneElement[], scale: number): boolean {
  const before: { area: PathData; box: Rectangle }[] = [];
  let tests = 0;
  for (const element of elements) {
    const own = paintedAreas(element, scale).map(area => ({ area, box: boxOf(area) }));
    for (const { area, box } of own)
      for (const other of before) {
        if (!areOver(box, other.box)) continue;
        if (++tests > MOST_TESTS) return false;
        const shared = boxOf(combineAreas(area, other.area, 'INTERSECT'));
        const least = LEAST_OVERLAP * Math.min(box.width * box.height, other.box.width * other.box.height);
        if (shared.width * shared.height > least) return true;
      }
    before.push(...own);
  }
  return false;
}
