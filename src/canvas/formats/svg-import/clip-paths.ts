import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { queryReference } from '../../model/svg-import';
import { areaOf, combineAreas } from './areas';
import type { ClipReading } from './clip';
import { isHidden, isSilent, outlineOf, ownMatrix } from './outlines';

/** The area of a clip path in its own units; nothing when that can't be said. */
export const readClipPath = (source: Element, reading: ClipReading): PathData | undefined =>
  reading.areaOnce(source, () => clipArea(source, new Matrix(), reading));

/** The area of a clip path, or of a group or shape in it. */
function clipArea(element: Element, outer: Matrix, reading: ClipReading): PathData | undefined {
  const style = getComputedStyle(element);
  const matrix = outer.clone().append(ownMatrix(style));
  const isGroup = element.localName === 'g' || element.localName === 'clipPath';
  const area = isGroup ? joinParts(element.children, matrix, reading) : shapeArea(element, style, matrix, reading);
  if (!area?.commandCount || !style.clipPath || style.clipPath === 'none') return area;
  // What clips may be clipped itself.
  const source = queryReference(element, style.clipPath);
  if (!source) return style.clipPath.startsWith('url') ? area : undefined;
  if (source.getAttribute('clipPathUnits') === 'objectBoundingBox') return undefined;
  const own = readClipPath(source, reading)?.transform(matrix);
  return own && reading.affords(area, own) ? combineAreas(area, own, 'INTERSECT') : undefined;
}

function shapeArea(
  element: Element,
  style: CSSStyleDeclaration,
  matrix: Matrix,
  reading: ClipReading,
): PathData | undefined {
  if (isHidden(style) || isSilent(element)) return new PathData();
  const outline = outlineOf(element, style);
  return outline && reading.affords(outline) ? areaOf(outline.transform(matrix), style.clipRule) : undefined;
}

/** What any of the parts covers. Nothing when one isn't known: then nobody can say what is hidden. */
function joinParts(parts: HTMLCollection, matrix: Matrix, reading: ClipReading): PathData | undefined {
  const all = new PathData();
  let count = 0;
  for (const part of parts) {
    const area = clipArea(part, matrix, reading);
    if (!area) return undefined;
    if (!area.commandCount) continue;
    area.forEachCommand(command => all.addCommand(command));
    count++;
  }
  if (count < 2) return all;
  // All are wound the same way round.
  return reading.affords(all) ? areaOf(all, 'nonzero') : undefined;
}
