import { transformArcValues } from '@/geometry/arc';
import { Matrix } from '@/geometry/matrix';
import type { RectangleLike } from '@/geometry/rectangle';
import { getGlobalAngleFromObjBoundAngle } from '@/geometry/numbers';
import { GradientType } from '../../enums';
import type { GradientRecord, GradientStop } from '../record';
import { readCssColour } from './colour-util';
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

/** Its own stops, or those of the next gradient that has some, from one to the one that it refers to. */
function findStops(gradient: GradientElement): GradientStop[] {
  const seen = new Set<Element>();
  let from: GradientElement | undefined = gradient;
  while (from && !seen.has(from)) {
    const stops = readGradientStops(from);
    if (stops.length) return stops;
    seen.add(from);
    from = referencedGradient(from);
  }
  return [];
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

const LINEAR = ['x1', 'y1', 'x2', 'y2', 'gradientUnits', 'gradientTransform'] as const;
const RADIAL = ['cx', 'cy', 'r', 'fx', 'fy', 'fr', 'gradientUnits', 'gradientTransform'] as const;

type LinearAttributes = Pick<SVGLinearGradientElement, (typeof LINEAR)[number]>;
type RadialAttributes = Pick<SVGRadialGradientElement, (typeof RADIAL)[number]>;

/** Each attribute from the element when it stands there, else from the gradient that it refers to. */
function inherit<Gradient extends GradientElement, Name extends keyof Gradient & string>(
  names: readonly Name[],
  gradient: Gradient,
  referenced: Gradient,
): Pick<Gradient, Name> {
  const isFromReferenced = (name: Name) => !isAttributeExplicit(gradient, name) && referenced.hasAttribute(name);
  const entries = names.map(name => [name, (isFromReferenced(name) ? referenced : gradient)[name]]);
  return Object.fromEntries(entries) as Pick<Gradient, Name>;
}

function resolveLinearGradientAttrs(gradient: SVGLinearGradientElement, referenced?: Element): LinearAttributes {
  return referenced instanceof SVGLinearGradientElement ? inherit(LINEAR, gradient, referenced) : gradient;
}

function resolveRadialGradientAttrs(gradient: SVGRadialGradientElement, referenced?: Element): RadialAttributes {
  return referenced instanceof SVGRadialGradientElement ? inherit(RADIAL, gradient, referenced) : gradient;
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

/** `box` is that of what is painted, which may be only a part of the element. */
function linearRecord(
  gradient: SVGLinearGradientElement,
  elementBox: RectangleLike,
  box: RectangleLike,
  stops: GradientStop[],
): GradientRecord {
  const attributes = resolveLinearGradientAttrs(gradient, referencedGradient(gradient));
  const { x1, y1, x2, y2, gradientUnits, gradientTransform } = attributes;
  const isUserSpace = gradientUnits.baseVal === USER_SPACE;
  const given = [x1, y1, x2, y2].map(length => valueOf(length, isUserSpace));
  const matrix = readTransform(gradientTransform);
  const axis = matrix ? transformAxis(given, matrix) : given;
  if (!isUserSpace && elementBox === box) return { type: GradientType.LINEAR, stops, ...describeAxis(axis) };
  const { x, y, width, height } = elementBox;
  const seen = isUserSpace ? axis : transformAxis(axis, new Matrix(width, 0, 0, height, x, y));
  return { type: GradientType.LINEAR, stops, ...describeSeenAxis(seen, box) };
}

/** For an axis in parts of its box. */
const describeAxis = ([x1, y1, x2, y2]: number[]) => ({
  cx: (x1 + x2) / 2,
  cy: (y1 + y2) / 2,
  length: Math.hypot(x2 - x1, y2 - y1),
  angle: Math.atan2(y2 - y1, x2 - x1) * DEGREES,
});

/** For an axis in the drawing's units, where the gradient runs as it is seen. Records measure in a box drawn square. */
function describeSeenAxis([x1, y1, x2, y2]: number[], box: RectangleLike) {
  const width = box.width || 1;
  const height = box.height || 1;
  const angle = Math.atan2(y2 - y1, x2 - x1);
  return {
    cx: ((x1 + x2) / 2 - box.x) / width,
    cy: ((y1 + y2) / 2 - box.y) / height,
    length: Math.hypot(x2 - x1, y2 - y1) / Math.hypot(Math.cos(angle) * width, Math.sin(angle) * height),
    angle: getGlobalAngleFromObjBoundAngle(angle * DEGREES, width / height),
  };
}

function radialRecord(
  gradient: SVGRadialGradientElement,
  elementBox: RectangleLike,
  box: RectangleLike,
  stops: GradientStop[],
): GradientRecord {
  const referenced = referencedGradient(gradient);
  const attributes = resolveRadialGradientAttrs(gradient, referenced);
  const isUserSpace = attributes.gradientUnits.baseVal === USER_SPACE;
  const read = (name: 'cx' | 'cy' | 'r' | 'fx' | 'fy' | 'fr') => valueOf(attributes[name], isUserSpace);
  // Without a focus of its own, a gradient's focus is its centre.
  const hasFocus = (name: string) => gradient.hasAttribute(name) || referenced?.hasAttribute(name);
  const width = box.width || 1;
  const height = box.height || 1;
  // To the box's corner, in the drawing's units.
  const toBox = new Matrix(1, 0, 0, 1, -box.x, -box.y);
  if (!isUserSpace)
    toBox.append(new Matrix(elementBox.width || 1, 0, 0, elementBox.height || 1, elementBox.x, elementBox.y));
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
  const stops = findStops(element);
  return element instanceof SVGLinearGradientElement
    ? linearRecord(element, box, painted, stops)
    : radialRecord(element, box, painted, stops);
}
