import { Matrix } from '@/geometry/matrix';
import type { Size } from '@/geometry/sizes';
import { parseLengthOrPercent, queryReference } from '../../model/svg-import';
import { boxOf, rectangleArea } from './areas';
import { ownMatrix } from './outlines';

const LENGTHS = ['x', 'y', 'width', 'height'] as const;

/** Part of a tile by which it may miss the edge of what it fills. */
const HAIR = 1e-3;

/** Into the tile's units. */
function fitViewBox({ viewBox, preserveAspectRatio }: SVGPatternElement, tile: Size): Matrix {
  const { x, y, width, height } = viewBox.baseVal;
  const { align, meetOrSlice } = preserveAspectRatio.baseVal;
  const own = [tile.width / width, tile.height / height];
  const common = meetOrSlice === SVGPreserveAspectRatio.SVG_MEETORSLICE_SLICE ? Math.max(...own) : Math.min(...own);
  // From "none" and "xMinYMin" the list runs along x first.
  const isStretched = align <= SVGPreserveAspectRatio.SVG_PRESERVEASPECTRATIO_NONE;
  const [across, down] = isStretched ? own : [common, common];
  const place = align - SVGPreserveAspectRatio.SVG_PRESERVEASPECTRATIO_XMINYMIN;
  const left = isStretched ? 0 : ((tile.width - width * across) * (place % 3)) / 2;
  const top = isStretched ? 0 : ((tile.height - height * down) * Math.floor(place / 3)) / 2;
  return new Matrix(across, 0, 0, down, left - x * across, top - y * down);
}

/**
 * The picture that fills a shape, as design programs place all of theirs: a pattern of nothing but one picture, whose tile
 * is as large as the shape. `matrix` leads from the picture to the shape's units.
 */
export function pictureFillOf(
  element: SVGGraphicsElement,
  { fill }: CSSStyleDeclaration,
): { image: SVGImageElement; matrix: Matrix } | undefined {
  const pattern = fill.startsWith('url') ? queryReference(element, fill) : null;
  if (!(pattern instanceof SVGPatternElement)) return undefined;
  const [image, ...others] = pattern.querySelectorAll(':not(g, title, desc)');
  if (!(image instanceof SVGImageElement) || others.length) return undefined;

  const box = element.getBBox();
  const isInBox = pattern.getAttribute('patternUnits') !== 'userSpaceOnUse';
  const [x, y, width, height] = LENGTHS.map(name => {
    const { value, valueAsString } = pattern[name].baseVal;
    return isInBox ? parseLengthOrPercent(valueAsString) : value;
  });
  const tile = isInBox
    ? { x: box.x + x * box.width, y: box.y + y * box.height, width: width * box.width, height: height * box.height }
    : { x, y, width, height };
  const { a, b, c, d, e, f } = pattern.patternTransform.baseVal.consolidate()?.matrix ?? new DOMMatrix();
  const matrix = new Matrix(a, b, c, d, e, f);
  if (!tile.width || !tile.height || !matrix.determinant) return undefined;
  const filled = boxOf(rectangleArea(box).transform(matrix.clone().invert()));
  // The first tile may lie beside the shape.
  tile.x += Math.floor((filled.left - tile.x) / tile.width + HAIR) * tile.width;
  tile.y += Math.floor((filled.top - tile.y) / tile.height + HAIR) * tile.height;
  const isRepeated =
    filled.right > tile.x + (1 + HAIR) * tile.width || filled.bottom > tile.y + (1 + HAIR) * tile.height;
  if (isRepeated) return undefined;

  matrix.append(new Matrix().translate(tile.x, tile.y));
  if (pattern.viewBox.baseVal?.width) matrix.append(fitViewBox(pattern, tile));
  else if (pattern.getAttribute('patternContentUnits') === 'objectBoundingBox')
    matrix.append(new Matrix(box.width, 0, 0, box.height, 0, 0));
  const within = new Matrix();
  for (let part: Element = image; part !== pattern; part = part.parentElement!)
    within.prepend(ownMatrix(getComputedStyle(part)));
  return { image, matrix: matrix.append(within) };
}
