import { Matrix } from '@/geometry/matrix';
import { measureCommands } from '@/geometry/path-bounds';
import { PathData } from '@/geometry/path-data';
import { getPathKit, windingCommands, type LibraryEnum, type LibraryPath } from '@/geometry/path-kit';
import type { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import type { BitmapElement } from '../../model/bitmap';
import { pickInheritableAttributes } from '../../model/inherited-attributes';
import { PathElement } from '../../model/path-element';
import { getSvgPoints } from '../../model/shapes/svg-lengths';
import { stripCssUrl, transformListToMatrix } from '../../model/svg-import';
import { SVGGraphicsNode } from '../../model/svg-node';

/** An area, in the drawing's units, outside which nothing of some elements is seen. */
export interface Clip {
  path: PathData;
  box: Rectangle;
}

const HAIR = 1e-3;

// ---- reading

/** The clips of the groups around an element together with its own. */
export function clipsOf(
  element: SVGGraphicsElement,
  style: CSSStyleDeclaration,
  matrix: Matrix,
  outer: readonly Clip[],
  omit: (kind: string) => void,
): readonly Clip[] {
  const clips = [...outer];
  const add = (paint: string, read: (source: Element) => PathData | undefined) => {
    if (!paint || paint === 'none') return;
    const id = stripCssUrl(paint).replace(/^.*#/, '');
    const source = id && (element.getRootNode() as ShadowRoot).querySelector(`#${CSS.escape(id)}`);
    // A reference to nothing clips nothing.
    if (!source) return;
    const path = read(source);
    if (!path) return omit('clip');
    const [unit] = [source.getAttribute('clipPathUnits') ?? source.getAttribute('maskContentUnits')];
    if (unit === 'objectBoundingBox') {
      const { x, y, width, height } = element.getBBox();
      path.transform(new Matrix(width, 0, 0, height, x, y));
    }
    path.transform(matrix);
    clips.push({ path, box: boxOf(path) });
  };
  add(style.clipPath, readClipPath);
  // Beside its outline, a stroke of our own is drawn with a mask; the element itself says where it lies.
  if (!element.hasAttribute('data-stroke-alignment')) add(style.mask || style.maskImage, readPlainMask);
  return clips.length === outer.length ? outer : clips;
}

const boxOf = (path: PathData) =>
  measureCommands(visit => path.forEachCommand(visit), { isTight: true }).getRectangle();

const ownMatrix = (element: Element) => {
  const numbers = transformListToMatrix((element as SVGGraphicsElement).transform);
  return numbers && new Matrix(...(numbers as [number, number, number, number, number, number]));
};

function shapeOf(element: Element): PathData | undefined {
  const node = new SVGGraphicsNode();
  const fillRule = getComputedStyle(element).clipRule;
  switch (element.localName) {
    case 'path':
      return woundPath(new PathData().addString(element.getAttribute('d') ?? ''), fillRule);
    case 'polygon':
    case 'polyline':
      return woundPath(new PathData().addString(`M${getSvgPoints(element).join(' ')}Z`), fillRule);
    case 'rect':
      node.embedRect(element);
      break;
    case 'circle':
      node.embedCircle(element);
      break;
    case 'ellipse':
      node.embedEllipse(element);
      break;
    case 'g':
    case 'svg':
      return joinShapes([...element.children].map(placedShape));
    default:
      return undefined;
  }
  return node.toPathData();
}

function placedShape(element: Element): PathData | undefined {
  const path = shapeOf(element);
  const matrix = ownMatrix(element);
  return matrix ? path?.transform(matrix) : path;
}

/** Nothing when a part isn't known: then nobody can say what is hidden. */
function joinShapes(shapes: readonly (PathData | undefined)[]): PathData | undefined {
  if (!shapes.length || shapes.some(shape => !shape)) return shapes.length ? undefined : new PathData();
  return shapes.reduce((all, next) => combine(all!, next!, 'UNION'));
}

function readClipPath(source: Element): PathData | undefined {
  const shapes = [...source.children].filter(child => getComputedStyle(child).display !== 'none');
  const path = joinShapes(shapes.map(placedShape));
  const matrix = ownMatrix(source);
  return matrix ? path?.transform(matrix) : path;
}

/** A mask of opaque white shapes is a clip by another name; any other one is more than elements can show. */
function readPlainMask(source: Element): PathData | undefined {
  const isPlain = (shape: Element): boolean => {
    const { fill, fillOpacity, opacity, stroke } = getComputedStyle(shape);
    if (Number(opacity) !== 1) return false;
    if (shape.localName === 'g') return [...shape.children].every(isPlain);
    return /^(white|#fff|rgb\(255, 255, 255\))/.test(fill) && Number(fillOpacity) === 1 && stroke === 'none';
  };
  const shapes = [...source.children];
  return shapes.length && shapes.every(isPlain) ? joinShapes(shapes.map(placedShape)) : undefined;
}

// ---- path arithmetic

type Operation = 'UNION' | 'INTERSECT' | 'DIFFERENCE';

function woundPath(path: PathData, fillRule: string): PathData {
  if (fillRule !== 'evenodd') return path;
  return withLibrary([path], ([one], { FillType }) => {
    one.setFillType(FillType.EVENODD);
    return one;
  });
}

function combine(one: PathData, other: PathData, operation: Operation): PathData {
  return withLibrary([one, other], ([first, second], { PathOp }) => first.op(second, PathOp[operation] as LibraryEnum));
}

function withLibrary(
  paths: readonly PathData[],
  run: (paths: LibraryPath[], library: ReturnType<typeof getPathKit>) => LibraryPath | null,
): PathData {
  const library = getPathKit();
  const own = paths.map(path => library.FromCmds(path.toLibraryCommands()));
  try {
    const result = run(own, library);
    return result ? PathData.fromCommands(windingCommands(result)) : new PathData();
  } finally {
    for (const path of own) path.delete();
  }
}

// ---- cutting

function isWithin(box: Rectangle, { path, box: area }: Clip): boolean {
  const isInBox =
    box.left >= area.left - HAIR &&
    box.top >= area.top - HAIR &&
    box.right <= area.right + HAIR &&
    box.bottom <= area.bottom + HAIR;
  if (!isInBox) return false;
  const whole = new PathData();
  whole.rect(box.x + HAIR, box.y + HAIR, Math.max(HAIR, box.width - 2 * HAIR), Math.max(HAIR, box.height - 2 * HAIR));
  return !combine(whole, path, 'DIFFERENCE').commandCount;
}

/**
 * Leaves of an element what its clips let be seen: pictures get a mask, closed shapes are cut. What can't be cut stays
 * whole. Answers the element, or another one in its place, or nothing when all of it is hidden.
 */
export function clipElement(
  element: SceneElement,
  clips: readonly Clip[],
): { element: SceneElement | undefined; isWhole: boolean } {
  if (!clips.length) return { element, isWhole: true };
  const box = element.getBounds();
  if (clips.some(clip => !clip.box.intersects(box))) return { element: undefined, isWhole: true };
  const cutting = clips.filter(clip => !isWithin(box, clip));
  if (!cutting.length) return { element, isWhole: true };

  const area = cutting.map(({ path }) => path).reduce((all, next) => combine(all, next, 'INTERSECT'));
  const place = element.localTransform;
  if (element.type === DISPLAY_TYPE.BITMAP) {
    const dPath = area.clone().transform(place.clone().invert()).toString();
    (element as unknown as BitmapElement).importMaskJSON({ type: DISPLAY_TYPE.PATH, dPath, offsetX: 0, offsetY: 0 });
    return { element, isWhole: true };
  }
  if (!element.isClosePath || element.type === DISPLAY_TYPE.TEXT) return { element, isWhole: false };
  const { fillRule = 'nonzero' } = element as { fillRule?: string };
  const own = woundPath(element.toPathData().clone().transform(place), fillRule);
  const rest = combine(own, area, 'INTERSECT');
  if (!rest.commandCount) return { element: undefined, isWhole: true };
  const cut = new PathElement(null, { ...pickInheritableAttributes(element), dPath: rest.toString() });
  return { element: cut as unknown as SceneElement, isWhole: true };
}
