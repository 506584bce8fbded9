import { exactCurves } from '@/geometry/curve-settings';
import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { getSvgLength, getSvgPoints } from '../../model/shapes/svg-lengths';
import { resolveRectCornerRadii } from '../../model/svg-import';

/** The outline of a basic shape in its own units. It begins where dashes begin. */
export function outlineOf(element: Element, style = getComputedStyle(element)): PathData | undefined {
  const path = new PathData();
  const length = (name: string) => getSvgLength(element, name);
  const points = () => getSvgPoints(element).join(' ');
  switch (element.localName) {
    case 'path':
      return path.addString(element.getAttribute('d') ?? '');
    case 'polygon':
      return path.addString(`M${points()}Z`);
    case 'polyline':
      return path.addString(`M${points()}`);
    case 'line':
      path.moveTo(length('x1'), length('y1'));
      path.lineTo(length('x2'), length('y2'));
      return path;
    case 'rect': {
      const { rx, ry } = resolveRectCornerRadii(style);
      const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(length);
      if (rx && ry) path.roundRect(x, y, width, height, [rx, ry]);
      else path.rect(x, y, width, height);
      return path;
    }
    case 'circle':
    case 'ellipse': {
      const [cx, cy, r] = ['cx', 'cy', 'r'].map(length);
      const [rx, ry] = element.localName === 'circle' ? [r, r] : ['rx', 'ry'].map(length);
      path.moveTo(cx + rx, cy);
      path.ellipticalArcTo(rx, ry, 0, 0, 1, cx - rx, cy);
      path.ellipticalArcTo(rx, ry, 0, 0, 1, cx + rx, cy);
      path.closePath();
      return path;
    }
    default:
      return undefined;
  }
}

/** The area that a line along the outline covers. Its contours may overlap. */
export function strokeArea(outline: PathData, style: CSSStyleDeclaration): PathData {
  const { strokeLinecap: cap, strokeLinejoin: join } = style;
  const [width, miterLimit] = [style.strokeWidth, style.strokeMiterlimit].map(Number.parseFloat);
  return outline.clone().stroke({ width, cap, join, miterLimit });
}

/** Each contour as points x0, y0, x1, y1, …; closed ones return to their start. `scale` is how long a unit is in mm. */
export function flattenOutline(path: PathData, scale: number): number[][] {
  const curves = { ...exactCurves(scale), minSegments: 6 };
  return [...path.iterateContoursAsPathData()].map(contour => contour.getPoints(curves));
}

/** Where an element stands within its parent, wherever that was said. */
export function ownMatrix(style: CSSStyleDeclaration): Matrix {
  if (!style.transform || style.transform === 'none') return new Matrix();
  const { a, b, c, d, e, f } = new DOMMatrix(style.transform);
  const [x, y] = style.transformOrigin.split(' ').map(Number.parseFloat);
  return new Matrix(a, b, c, d, e, f).prepend(new Matrix().translate(x, y)).append(new Matrix().translate(-x, -y));
}

export const isHidden = ({ display, visibility }: CSSStyleDeclaration) =>
  display === 'none' || visibility !== 'visible';

/** Nobody sees them. */
const SILENT = new Set(['title', 'desc', 'defs', 'style']);
export const isSilent = ({ localName }: Element) => SILENT.has(localName);
