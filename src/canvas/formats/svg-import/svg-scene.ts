import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PathFillRule } from '@/geometry/path-kit';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import type { QGraphic } from '../../model/graphic';
import { CustomCurvePathElement, PathElement } from '../../model/path-element';
import { CircleElement, LineElement, RectElement } from '../../model/shapes';
import { getSvgPoints } from '../../model/shapes/svg-lengths';
import {
  applySvgPaint,
  isLineFirst,
  isOpaque,
  NO_PAINT,
  parseSVGTextElement,
  readSvgPaints,
  resolveRectCornerRadii,
  type SvgPaintOptions,
  type SvgPaints,
} from '../../model/svg-import';
import { SceneNode } from '../../scene';
import { areaOf, boxOf, rectangleArea } from './areas';
import { ClipReading, type Clip } from './clip';
import { clipOf, frameOf } from './clips';
import { fitMiterLimit } from './miter-limit';
import { outlineOf } from './outlines';
import { hasOverlaps } from './overlaps';
import { clipOver, isDashed, partsOfShape } from './parts';
import { pictureFillOf } from './picture-fills';
import { loadSvgPicture } from './pictures';
import { hasMarkers, unseenOf } from './unseen';

export interface SvgSceneOptions {
  /** Take colours from the drawing: they become layers. */
  parseColor?: boolean;
  /** Millimetres for each unit of the drawing. */
  scale?: number;
  /** Receives the names of CSS families that no installed font matches. */
  lossFonts?: Set<string>;
  /** Counts what can't be shown, by kind. */
  omitted?: Map<string, number>;
  /** Paths larger than this, in units of the drawing, are stored smaller. */
  maxSize?: number;
  /** Lines are seen in their full width, not only as the way of a tool. */
  isPrinted?: boolean;
  /** Ends the reading, which then fails. */
  signal?: AbortSignal;
}

/** What holds for everything inside a group. */
interface Surroundings {
  opacity: number;
  clip?: Clip;
  scale: number;
  /** To the drawing's units. */
  matrix: Matrix;
}

const LONGEST_TURN = 30;
const turn = () => new Promise(resolve => setTimeout(resolve));

const GRAPHICS = new Set([...'circle ellipse line polyline polygon rect path image text'.split(' ')]);
const GROUPS = new Set(['svg', 'g', 'a', 'switch']);
/** Browsers show the first, the program that has written them the others. */
const FOREIGN = new Set(['foreignObject', 'flowRoot']);

/**
 * Makes elements of a drawing that is part of the page, where the browser tells styles, lengths and places. Groups leave
 * no trace but in their elements.
 */
export class SvgScene {
  readonly root = new SceneNode();
  readonly #toRoot: Matrix;
  readonly #clips = new ClipReading(kind => this.omit(kind));
  #began = 0;

  constructor(
    readonly content: SVGSVGElement,
    readonly options: SvgSceneOptions = {},
  ) {
    this.#toRoot = matrixOf(content.getScreenCTM()).invert();
  }

  /** Lets the page work on meanwhile. */
  async populateScene(): Promise<SceneNode> {
    this.#began = performance.now();
    await this.populateSceneRecursive(this.content, { opacity: 1, scale: 1, matrix: new Matrix() });
    this.root.scale.set(this.options.scale ?? 1);
    return this.root;
  }

  omit(kind: string): void {
    const { omitted } = this.options;
    omitted?.set(kind, (omitted.get(kind) ?? 0) + 1);
  }

  async populateSceneRecursive(element: Element, around: Surroundings): Promise<void> {
    const name = element.localName;
    const isGroup = GROUPS.has(name);
    if (!isGroup && !GRAPHICS.has(name) && !FOREIGN.has(name)) return;
    const style = getComputedStyle(element);
    if (style.display === 'none') return;
    if (FOREIGN.has(name)) return this.omit(name);
    const graphics = element as SVGGraphicsElement;
    const matrix = this.#matrixWithinRoot(graphics);
    this.#clips.beginElement();
    if (isGroup) {
      const opacity = element === this.content ? 1 : around.opacity * (Number.parseFloat(style.opacity) || 0);
      if (!opacity) return;
      const frame =
        name === 'svg' && element !== this.content && frameOf(graphics as SVGSVGElement, style, around.matrix);
      const outer = frame ? this.#clips.narrow(around.clip, frame) : around.clip;
      const clip = clipOf(graphics, style, matrix, outer, this.#clips);
      const inside = { opacity, clip, scale: scaleOf(matrix), matrix };
      const children = name === 'switch' ? [...element.children].filter(isOffered).slice(0, 1) : element.children;
      const before = this.root.children.length;
      for (const child of children) await this.populateSceneRecursive(child, inside);
      const added = this.root.children.slice(before) as SceneElement[];
      if (!added.length) return;
      for (const kind of unseenOf(graphics, style)) this.omit(kind);
      const isSheer = this.options.isPrinted && opacity !== around.opacity;
      if (isSheer && hasOverlaps(added, this.options.scale ?? 1)) this.omit('effect');
      return;
    }
    if (style.visibility !== 'visible') return;
    if (performance.now() - this.#began > LONGEST_TURN) {
      await turn();
      this.options.signal?.throwIfAborted();
      this.#began = performance.now();
    }
    const clip = clipOf(graphics, style, matrix, around.clip, this.#clips);
    const inside = { ...around, clip, matrix };
    if (name === 'text') this.#addText(graphics, style, inside);
    else if (name === 'image') await this.#addPicture(graphics as SVGImageElement, style, inside);
    else this.#addShape(graphics, style, inside, await this.#addPictureFill(graphics, style, inside));
  }

  #matrixWithinRoot(element: SVGGraphicsElement): Matrix {
    return this.#toRoot.clone().append(matrixOf(element.getScreenCTM()));
  }

  #paintContext({ opacity, scale: parentScale, matrix }: Surroundings): SvgPaintOptions {
    const { parseColor: withColor = true, scale } = this.options;
    return { scale, opacity, parentScale, ownScale: scaleOf(matrix), withColor };
  }

  /** Takes an element in at its place, when there is something to see of it. */
  #add(node: SceneElement, { matrix }: Surroundings): boolean {
    if (!node.isVaild() || !(node as { isValid?: boolean }).isValid) {
      node.destroy();
      return false;
    }
    node.setFromMatrix(matrix.clone().append(node.localTransform));
    this.root.addChild(node);
    return true;
  }

  /** What clips something of an element that isn't in its place yet. */
  #clipOver(node: SceneElement, { clip, matrix }: Surroundings, reach = 0): Clip | undefined {
    if (!clip) return undefined;
    const box = boxOf(rectangleArea(node.getLocalBounds()).transform(node.localTransform)).pad(reach);
    const path = rectangleArea(box).transform(matrix);
    return clipOver(boxOf(path), clip, this.#clips);
  }

  #addText(element: SVGGraphicsElement, style: CSSStyleDeclaration, around: Surroundings): void {
    const { lossFonts } = this.options;
    const holder = new SceneNode();
    const text = element as SVGTextContentElement;
    parseSVGTextElement(text, holder, { computedStyle: style, lossFonts }, this.#paintContext(around));
    const nodes = [...holder.children] as SceneElement[];
    const isCut = nodes.some(node => this.#clipOver(node, around));
    if (!nodes.map(node => this.#add(node, around)).includes(true)) return;
    if (isCut) this.omit('clip');
    for (const kind of unseenOf(element, style, readSvgPaints(element, style))) this.omit(kind);
  }

  async #addPicture(element: SVGImageElement, style: CSSStyleDeclaration, around: Surroundings): Promise<void> {
    const opacity = around.opacity * Number.parseFloat(style.opacity);
    if (!opacity) return;
    const size = (this.options.scale ?? 1) * scaleOf(around.matrix);
    const bitmap = await loadSvgPicture(element, { scale: size, opacity });
    if (!bitmap) return this.omit('image');
    applySvgPaint(bitmap, style, element, this.#paintContext(around));
    const frame = frameOf(element, style, around.matrix);
    const framed = frame ? { ...around, clip: this.#clips.narrow(around.clip, frame) } : around;
    const seen = this.#clipOver(bitmap, framed)?.path.clone();
    if (seen && !seen.commandCount) return bitmap.destroy();
    if (!this.#add(bitmap, around)) return;
    const dPath = seen?.transform(bitmap.localTransform.clone().invert()).toString();
    if (dPath) bitmap.importMaskJSON({ type: DISPLAY_TYPE.PATH, dPath, offsetX: 0, offsetY: 0 });
    for (const kind of unseenOf(element, style)) this.omit(kind);
  }

  /** Whether a picture fills the shape, which then needs no area of its own. */
  async #addPictureFill(
    element: SVGGraphicsElement,
    style: CSSStyleDeclaration,
    around: Surroundings,
  ): Promise<boolean> {
    const found = pictureFillOf(element, style);
    const outline = found && outlineOf(element, style);
    if (!outline || !this.#clips.affords(outline)) return false;
    await this.#addPicture(found.image, getComputedStyle(found.image), {
      ...around,
      opacity: around.opacity * Number.parseFloat(style.opacity) * Number.parseFloat(style.fillOpacity),
      clip: this.#clips.narrow(around.clip, areaOf(outline, style.fillRule).transform(around.matrix)),
      matrix: around.matrix.clone().append(found.matrix),
    });
    return true;
  }

  #addShape(element: SVGGraphicsElement, style: CSSStyleDeclaration, around: Surroundings, isFilled: boolean): void {
    const node = this.createNode(element, style);
    if (!node) return;
    const paints = readSvgPaints(element, style);
    // A line encloses nothing that could be filled.
    const isLine = node instanceof LineElement || (node instanceof PathElement && node.isNoArea);
    if (isFilled || isLine) paints.fill = NO_PAINT;
    const hasLine = paints.stroke.kind !== 'none';
    const { scale = 1, isPrinted = false } = this.options;
    const look: PrintedLook = isPrinted && hasLine ? printedLook(element, style, paints, around) : {};
    const clip = this.#clipOver(node, around, isPrinted && hasLine ? Number.parseFloat(style.strokeWidth) / 2 : 0);

    let parts = [{ target: node, own: paints }];
    const isDivided = clip || look.isStretched || look.isSeeThrough || (hasLine && isDashed(style));
    if (isDivided) {
      node.destroy();
      const linesAsAreas = isPrinted && Boolean(look.isStretched || look.isSeeThrough || clip);
      const isSeeThrough = Boolean(look.isSeeThrough);
      const cut = { paints, clip, reading: this.#clips, matrix: around.matrix, scale, linesAsAreas, isSeeThrough };
      parts = partsOfShape(element, style, cut).map(({ paints: own, ...record }) => ({
        target: new PathElement(null, record),
        own,
      }));
      if (isLineFirst(style)) parts.reverse();
    }
    const isSeen = parts
      .map(({ target, own }) => {
        applySvgPaint(target, style, element, { ...this.#paintContext(around), paints: own });
        if (look.miterLimit) target.setDisplayStyle({ stroke: { miterLimit: look.miterLimit } });
        target.addHitArea();
        target.toggleFill();
        target.shouldRedrawStroke = true;
        return this.#add(target, around);
      })
      .includes(true);

    const isUnknown = parts.length > 0 && [paints.fill, paints.stroke].some(({ kind }) => kind === 'unknown');
    if (isSeen || isFilled || isUnknown || hasMarkers(element, style))
      for (const kind of unseenOf(element, style, paints)) this.omit(kind);
    // Below a sheer line the area is seen, less than where each has the opacity for itself; and the other way round.
    const isMixed = look.isLineBelow
      ? !isOpaque(paints.fill) || (look.isSheer && isDivided)
      : look.isSheer && !look.isSeeThrough;
    if (isSeen && isMixed) this.omit('effect');
  }

  /** One canvas element for one shape or picture, in the shape's own coordinates. */
  createNode(element: SVGGraphicsElement, style: CSSStyleDeclaration): QGraphic | undefined {
    const fillRule = style.fillRule as PathFillRule;
    const path = () => this.#newPath();
    switch (element.localName) {
      case 'circle':
      case 'ellipse': {
        const circle = new CircleElement();
        if (element.localName === 'circle') circle.embedCircle(element);
        else circle.embedEllipse(element);
        return circle;
      }
      case 'line': {
        const line = new LineElement();
        line.embedLine(element);
        return line;
      }
      case 'polyline':
        if (getSvgPoints(element).length === 4) {
          const line = new LineElement();
          line.embedPolyline(element);
          return line;
        }
        return drawn(path(), node => node.embedPoly(element, fillRule));
      case 'polygon':
        return drawn(path(), node => node.embedPoly(element, fillRule));
      case 'rect': {
        const { rx, ry } = resolveRectCornerRadii(style);
        if (rx !== ry) return drawn(path(), node => node.embedRect(element, { rx, ry, fillRule }));
        const rect = new RectElement();
        rect.embedRect(element, { r: rx });
        return rect;
      }
      case 'path':
        return drawn(path(), node => node.embedPath(element, fillRule, { maxSize: this.options.maxSize ?? 0 }));
      default:
        return undefined;
    }
  }

  #newPath(): PathElement {
    const setting = this.content.getAttribute('data-curve-setting');
    if (setting === null) return new PathElement();
    try {
      return new CustomCurvePathElement(null, { curveSetting: JSON.parse(setting) });
    } catch {
      return new CustomCurvePathElement();
    }
  }
}

/** What is to be minded of a shape where its line is seen in its full width. */
interface PrintedLook {
  /** The line is wider in one direction than in the other. */
  isStretched?: boolean;
  /** What lies below shows through area and line. */
  isSheer?: boolean;
  /** The area is drawn over the line. */
  isLineBelow?: boolean;
  /** Where the line lies over the area, only the line is seen. */
  isSeeThrough?: boolean;
  miterLimit?: number;
}

function printedLook(
  element: SVGGraphicsElement,
  style: CSSStyleDeclaration,
  { fill, stroke }: SvgPaints,
  { opacity, matrix }: Surroundings,
): PrintedLook {
  const hasArea = fill.kind !== 'none';
  const isLineBelow = hasArea && isLineFirst(style);
  // Lines of our own are as wide as the element says, however it is stretched.
  if (element.hasAttribute('data-stroke-width')) return { isLineBelow };
  const isSheer = hasArea && opacity * Number.parseFloat(style.opacity) < 1;
  const outline =
    style.strokeLinejoin === 'miter' && element.localName === 'path' ? outlineOf(element, style) : undefined;
  return {
    isLineBelow,
    isSheer,
    isSeeThrough: isSheer && !isLineBelow && isOpaque(stroke),
    isStretched: style.vectorEffect === 'none' && isUneven(matrix),
    miterLimit: outline && fitMiterLimit(outline, Number.parseFloat(style.strokeMiterlimit)),
  };
}

function drawn(node: PathElement, embed: (node: PathElement) => void): PathElement {
  embed(node);
  node.originStrokeLocalBounds.copyFrom(node.getLocalBounds());
  return node;
}

const languageOf = (tag: string) => tag.trim().toLowerCase().split('-')[0];

/** A drawing may bring its texts in several languages. */
function isUnderstood(element: Element): boolean {
  const languages = element.getAttribute('systemLanguage');
  return languages === null || languages.split(',').map(languageOf).includes(languageOf(navigator.language));
}

/** The first part of a `switch` that nothing of other programs is needed for is the one that is shown. */
const isOffered = (element: Element) => !element.hasAttribute('requiredExtensions') && isUnderstood(element);

function matrixOf(matrix: DOMMatrix | SVGMatrix | null): Matrix {
  return matrix ? new Matrix(matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f) : new Matrix();
}

/** Lines become wider in one direction than in the other. */
function isUneven({ a, b, c, d }: MatrixLike): boolean {
  const [one, other] = [a * a + b * b, c * c + d * d];
  return Math.abs(one - other) > 0.04 * (one + other) || Math.abs(a * c + b * d) > 0.02 * (one + other);
}

/** How much longer lines become; a turn or a mirror makes no difference. */
const scaleOf = ({ a, b, c, d }: MatrixLike) => Math.sqrt(Math.abs(a * d - b * c));
