import { Matrix } from '@/geometry/matrix';
import type { PathData } from '@/geometry/path-data';
import { getSvgLength } from '../../model/shapes/svg-lengths';
import { parseLengthOrPercent, queryReference } from '../../model/svg-import';
import { rectangleArea } from './areas';
import type { Clip, ClipReading } from './clip';
import { readClipPath } from './clip-paths';
import { readMask } from './mask-area';

/** What is seen of an element through the clip around it and its own ones. */
export function clipOf(
  element: SVGGraphicsElement,
  style: CSSStyleDeclaration,
  matrix: Matrix,
  outer: Clip | undefined,
  reading: ClipReading,
): Clip | undefined {
  const narrow = (
    clip: Clip | undefined,
    paint: string,
    read: (source: Element, inner: Matrix) => PathData | undefined,
  ): Clip | undefined => {
    if (!paint || paint === 'none') return clip;
    const source = queryReference(element, paint);
    // A reference to nothing clips nothing.
    if (!source && paint.startsWith('url')) return clip;
    const units = source?.getAttribute('clipPathUnits') ?? source?.getAttribute('maskContentUnits');
    const inner = units === 'objectBoundingBox' ? matrix.clone().append(boxMatrix(element)) : matrix;
    const path = source && read(source, inner);
    if (path) return reading.narrow(clip, path);
    reading.omit('clip');
    return clip;
  };
  const clipped = narrow(outer, style.clipPath, (source, inner) => readClipPath(source, reading)?.transform(inner));
  // Beside its outline, a stroke of our own is drawn with a mask; the element itself says where it lies.
  if (element.hasAttribute('data-stroke-alignment')) return clipped;
  return narrow(clipped, style.mask || style.maskImage, (source, inner) => {
    const path = readMask(source, reading);
    const region = reading.narrow(undefined, maskRegion(source, element, matrix));
    return path && reading.narrow(region, path.transform(inner)).path;
  });
}

/** The frame of a picture, or of a drawing within the drawing. `matrix` leads from the units that it is given in. */
export function frameOf(element: Element, style: CSSStyleDeclaration, matrix: Matrix): PathData | undefined {
  if (style.overflow === 'visible' || style.overflow === 'auto') return undefined;
  const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(name => getSvgLength(element, name));
  return width && height ? rectangleArea({ x, y, width, height }).transform(matrix) : undefined;
}

function boxMatrix(element: SVGGraphicsElement): Matrix {
  const { x, y, width, height } = element.getBBox();
  return new Matrix(width, 0, 0, height, x, y);
}

/** A mask shows nothing outside a frame, which mostly is a little larger than the element. */
function maskRegion(source: Element, element: SVGGraphicsElement, matrix: Matrix): PathData {
  const isUserSpace = source.getAttribute('maskUnits') === 'userSpaceOnUse';
  const [x, y, width, height] = (['x', 'y', 'width', 'height'] as const).map(name => {
    const length = (source as SVGMaskElement)[name].baseVal;
    return isUserSpace ? length.value : parseLengthOrPercent(length.valueAsString);
  });
  const region = rectangleArea({ x, y, width, height });
  return region.transform(isUserSpace ? matrix : matrix.clone().append(boxMatrix(element)));
}
