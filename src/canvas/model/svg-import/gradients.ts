import { transformArcValues } from '@/geometry/arc';
import { Matrix } from '@/geometry/matrix';
import type { RectangleLike } from '@/geometry/rectangle';
import { getGlobalAngleFromObjBoundAngle } from '@/geometry/numbers';
import { GradientType } from '../../enums';
import type { GradientRecord, GradientStop } from '../record';
import { readCssColour, stripCssUrl } from './colour-util';
import { isAttributeExplicit, parseLengthOrPercent, transformListToMatrix } from './svg-attributes';

type GradientElement = SVGLinearGradientElement | SVGRadialGradientElement;

const USER_SPACE = 1;
const DEGREES = 180 / Math.PI;

function readGradientStops(gradient: Element): GradientStop[] {
  return [...gradient.querySelectorAll('stop')].map(stop => {
    const style = getComputedStyle(stop);
    const offset = stop.offset?.baseVal ?? parseLengthOrPercent(stop.getAttribute('offset') ?? '0');
    const { color, alpha } = readCssColour(style.getPropertyValue('stop-color'));
    return { offset, color, alpha: alpha * Number(style.getPropertyValue('stop-opacity')) };
  });
}

/** A gradient of the same document that this one takes its missing parts from. */
function referencedGradient(gradient: GradientElement): GradientElement | undefined {
  const href = gradient.href.baseVal;
  if (!href.startsWith('#') || href.length < 2) return undefined;
  const found = (gradient.getRootNode() as Document | ShadowRoot).querySelector(`#${CSS.escape(href.slice(1))}`);
  return found !== gradient && isGradient(found) ? found : undefined;
}

const isGradient = (element: Element | null): element is GradientElement =>
  element instanceof SVGLinearGradientElement || element instanceof SVGRadialGradientElement;

type Attributes<Names extends string, T> = Record<Names, T>;

function inherit<Names extends string>(
  names: readonly Names[],
  gradient: GradientElement,
  referenced: GradientElement | undefined,
): Attributes<Names, any> {
  const source = (name: Names) =>
    referenced && !isAttributeExplicit(gradient, name) && referenced.hasAttribute(name) ? referenced : gradient;
  return Object.fromEntries(names.map(name => [name, (source(name) as any)[name]])) as Attributes<Names, any>;
}

const LINEAR = ['x1', 'y1', 'x2', 'y2', 'gradientUnits', 'gradientTransform'] as const;
const RADIAL = ['cx', 'cy', 'r', 'fx', 'fy', 'fr', 'gradientUnits', 'gradientTransform'] as const;

/** Each attribute from the element when it stands there, else from the linear gradient that it refers to. */
function resolveLinearGradientAttrs(
  gradient: SVGLinearGradientElement,
  referenced?: Element | null,
): Pick<SVGLinearGradientElement, (typeof LINEAR)[number]> {
  return referenced instanceof SVGLinearGradientElement ? inherit(LINEAR, gradient, referenced) : gradient;
}

function readTransform(list: SVGAnimatedTransformList): Matrix | undefined {
  const numbers = transformListToMatrix(list) as [number, number, number, number, number, number] | undefined;
  const matrix = numbers && new Matrix(...numbers);
  return matrix?.determinant ? matrix : undefined;
}

/** Lines of one colour follow a transform; the axis, from (x1, y1) to (x2, y2), then stands square to them again. */
function transformAxis([x1, y1, x2, y2]: number[], matrix: Matrix): number[] {
  const { a, b, c, d } = matrix;
  const [dx, dy] = [x2 - x1, y2 - y1];
  const [nx, ny] = [d * dx - b * dy, a * dy - c * dx];
  const factor = (matrix.determinant * (dx * dx + dy * dy)) / (nx * nx + ny * ny) || 0;
  const start = matrix.apply({ x: x1, y: y1 });
  return [start.x, start.y, start.x + nx * factor, start.y + ny * factor];
}

/** Lengths of a gradient are fractions of the box, whether they were given so or in the drawing's units. */
const valueOf = (length: SVGAnimatedLength, isUserSpace: boolean) =>
  isUserSpace ? length.baseVal.value : parseLengthOrPercent(length.baseVal.valueAsString);

function linearRecord(
  gradient: SVGLinearGradientElement,
  own: RectangleLike,
  box: RectangleLike,
  stops: GradientStop[],
): GradientRecord {
  const attributes = resolveLinearGradientAttrs(gradient, referencedGradient(gradient));
  let isUserSpace = attributes.gradientUnits.baseVal === USER_SPACE;
  let axis = [attributes.x1, attributes.y1, attributes.x2, attributes.y2].map(length => valueOf(length, isUserSpace));
  const matrix = readTransform(attributes.gradientTransform);
  if (matrix) axis = transformAxis(axis, matrix);
  if (!isUserSpace && own !== box) {
    axis = transformAxis(axis, new Matrix(own.width, 0, 0, own.height, own.x, own.y));
    isUserSpace = true;
  }
  const [x1, y1, x2, y2] = axis.map((value, i) => {
    if (!isUserSpace) return value;
    return i % 2 ? (value - box.y) / (box.height || 1) : (value - box.x) / (box.width || 1);
  });
  let angle = Math.atan2(y2 - y1, x2 - x1) * DEGREES;
  let length = Math.hypot(x2 - x1, y2 - y1);
  if (isUserSpace) {
    // Records measure in a box drawn square; in a drawing's own units the gradient runs as it is seen.
    const { width, height } = { width: box.width || 1, height: box.height || 1 };
    const [dx, dy] = [(x2 - x1) * width, (y2 - y1) * height];
    const seen = Math.atan2(dy, dx);
    angle = getGlobalAngleFromObjBoundAngle(seen * DEGREES, width / height);
    length = Math.hypot(dx, dy) / Math.hypot(Math.cos(seen) * width, Math.sin(seen) * height);
  }
  return { type: GradientType.LINEAR, stops, cx: (x1 + x2) / 2, cy: (y1 + y2) / 2, length, angle };
}

function radialRecord(
  gradient: SVGRadialGradientElement,
  own: RectangleLike,
  box: RectangleLike,
  stops: GradientStop[],
): GradientRecord {
  const referenced = referencedGradient(gradient);
  const attributes = inherit(
    RADIAL,
    gradient,
    referenced instanceof SVGRadialGradientElement ? referenced : undefined,
  ) as Pick<SVGRadialGradientElement, (typeof RADIAL)[number]>;
  const isUserSpace = attributes.gradientUnits.baseVal === USER_SPACE;
  const read = (name: 'cx' | 'cy' | 'r' | 'fx' | 'fy' | 'fr') => valueOf(attributes[name], isUserSpace);
  // Without a focus of its own, a gradient's focus is its centre.
  const hasFocus = (name: string) => gradient.hasAttribute(name) || referenced?.hasAttribute(name);
  const width = box.width || 1;
  const height = box.height || 1;
  // To the box's corner, in the drawing's units.
  const toBox = new Matrix(1, 0, 0, 1, -box.x, -box.y);
  if (!isUserSpace) toBox.append(new Matrix(own.width || 1, 0, 0, own.height || 1, own.x, own.y));
  const matrix = readTransform(attributes.gradientTransform);
  if (matrix) toBox.append(matrix);
  const radius = read('r');
  const ellipse = [radius, radius, 0, 0, 0, read('cx'), read('cy')];
  transformArcValues(ellipse, toBox);
  let [rx, ry, angle] = ellipse;
  // The same ellipse, as little turned as can be.
  const quarters = Math.round(angle / 90);
  angle -= quarters * 90;
  if (quarters % 2) [rx, ry] = [ry, rx];
  const focus = toBox.apply({ x: read(hasFocus('fx') ? 'fx' : 'cx'), y: read(hasFocus('fy') ? 'fy' : 'cy') });
  return {
    type: GradientType.RADIAL,
    stops,
    cx: ellipse[5] / width,
    cy: ellipse[6] / height,
    r: rx / width,
    ry: ry / height,
    fx: focus.x / width,
    fy: focus.y / height,
    fr: radius ? (read('fr') / radius) * (rx / width) : 0,
    angle,
  };
}

/**
 * The record of an SVG gradient for an element with the given box; nothing for other elements. Only a part of it may be
 * painted, which has a box of its own.
 */
export function gradientElementToRecord(
  element: Element | null,
  box: RectangleLike,
  painted = box,
): GradientRecord | undefined {
  if (!isGradient(element)) return undefined;
  let stops = readGradientStops(element);
  const seen = new Set<Element>([element]);
  for (
    let from = referencedGradient(element);
    !stops.length && from && !seen.has(from);
    from = referencedGradient(from)
  ) {
    seen.add(from);
    stops = readGradientStops(from);
  }
  return element instanceof SVGLinearGradientElement
    ? linearRecord(element, box, painted, stops)
    : radialRecord(element, box, painted, stops);
}

/** What a paint, a clip or a marker such as `url(#sky)` names, looked up in the element's own document. */
export function queryReference(element: Element, text: string): Element | null {
  const reference = stripCssUrl(text);
  const id = reference.slice(reference.indexOf('#') + 1);
  return id ? (element.getRootNode() as Document | ShadowRoot).querySelector(`#${CSS.escape(id)}`) : null;
}
