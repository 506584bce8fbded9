import type { Matrix } from '@/geometry/matrix';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import type { QGraphic } from '../../model/graphic';
import { CustomCurvePathElement, PathElement } from '../../model/path-element';
import { LineElement } from '../../model/shapes';
import {
  applySvgPaint,
  isLineFirst,
  NO_PAINT,
  parseSVGTextElement,
  readSvgPaints,
  type SvgPaintOptions,
  type SvgPaints,
} from '../../model/svg-import';
import { SceneNode } from '../../scene';
import { areaOf, boxOf, rectangleArea } from './areas';
import { ClipReading, type Clip } from './clip';
import { clipOf, frameOf } from './clips';
import { outlineOf } from './outlines';
import { hasOverlaps } from './overlaps';
import { partsOfShape } from './parts';
import { pictureFillOf } from './picture-fills';
import { loadSvgPicture } from './pictures';
import { isMixed, printedLook, type PrintedLook } from './printed-look';
import { newShapeNode } from './shape-node';
import { matrixOf, scaleOf, type Surroundings } from './surroundings';
import { isDashed } from './svg-dashes';
import { shownChildren } from './switch';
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

const LONGEST_TURN = 30;
const turn = () => new Promise(resolve => setTimeout(resolve));

const GRAPHICS = new Set([...'circle ellipse line polyline polygon rect path image text'.split(' ')]);
const GROUPS = new Set(['svg', 'g', 'a', 'switch']);
/** Browsers show the first, the program that has written them the others. */
const FOREIGN = new Set(['foreignObject', 'flowRoot']);

/** An element of the canvas, and how it is painted. */
interface PaintedNode {
  node: QGraphic;
  paints: SvgPaints;
}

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
    await this.populateSceneRecursive(this.content, { opacity: 1, scale: 1, matrix: matrixOf(null) });
    this.root.scale.set(this.options.scale ?? 1);
    return this.root;
  }

  omit(kind: string): void {
    const { omitted } = this.options;
    omitted?.set(kind, (omitted.get(kind) ?? 0) + 1);
  }

  async populateSceneRecursive(element: Element, around: Surroundings): Promise<void> {
    const name = element.localName;
    if (![GROUPS, GRAPHICS, FOREIGN].some(kind => kind.has(name))) return;
    const style = getComputedStyle(element);
    if (style.display === 'none') return;
    if (FOREIGN.has(name)) return this.omit(name);
    this.#clips.beginElement();
    if (GROUPS.has(name)) await this.#addGroup(element as SVGGraphicsElement, style, around);
    else if (style.visibility === 'visible') await this.#addGraphics(element as SVGGraphicsElement, style, around);
  }

  async #addGroup(element: SVGGraphicsElement, style: CSSStyleDeclaration, around: Surroundings): Promise<void> {
    const isContent = element === this.content;
    const opacity = isContent ? 1 : around.opacity * (Number.parseFloat(style.opacity) || 0);
    if (!opacity) return;
    const matrix = this.#matrixWithinRoot(element);
    const frame = !isContent && element.localName === 'svg' && frameOf(element, style, around.matrix);
    const outer = frame ? this.#clips.narrow(around.clip, frame) : around.clip;
    const clip = clipOf(element, style, matrix, outer, this.#clips);
    const before = this.root.children.length;
    for (const child of shownChildren(element))
      await this.populateSceneRecursive(child, { opacity, clip, scale: scaleOf(matrix), matrix });
    const added = this.root.children.slice(before) as SceneElement[];
    if (!added.length) return;
    for (const kind of unseenOf(element, style)) this.omit(kind);
    const isSheer = this.options.isPrinted && opacity !== around.opacity;
    if (isSheer && hasOverlaps(added, this.options.scale ?? 1)) this.omit('effect');
  }

  async #addGraphics(element: SVGGraphicsElement, style: CSSStyleDeclaration, around: Surroundings): Promise<void> {
    await this.#letPageWork();
    const matrix = this.#matrixWithinRoot(element);
    const clip = clipOf(element, style, matrix, around.clip, this.#clips);
    const inside = { ...around, clip, matrix };
    if (element.localName === 'text') this.#addText(element, style, inside);
    else if (element.localName === 'image') await this.#addPicture(element as SVGImageElement, style, inside);
    else this.#addShape(element, style, inside, await this.#addPictureFill(element, style, inside));
  }

  async #letPageWork(): Promise<void> {
    if (performance.now() - this.#began <= LONGEST_TURN) return;
    await turn();
    this.options.signal?.throwIfAborted();
    this.#began = performance.now();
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
    return clip.over(boxOf(rectangleArea(box).transform(matrix)));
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

  /** `hasPicture`: a picture fills it already. */
  #addShape(element: SVGGraphicsElement, style: CSSStyleDeclaration, around: Surroundings, hasPicture: boolean): void {
    const node = this.createNode(element, style);
    if (!node) return;
    const paints = readSvgPaints(element, style);
    // A line encloses nothing that could be filled.
    const isLine = node instanceof LineElement || (node instanceof PathElement && node.isNoArea);
    if (hasPicture || isLine) paints.fill = NO_PAINT;
    const hasLine = paints.stroke.kind !== 'none';
    const isLineWide = hasLine && Boolean(this.options.isPrinted);
    const look = isLineWide ? printedLook(element, style, paints, around) : {};
    const clip = this.#clipOver(node, around, isLineWide ? Number.parseFloat(style.strokeWidth) / 2 : 0);

    const isDivided = Boolean(clip || look.isStretched || look.isSeeThrough || (hasLine && isDashed(style)));
    const parts = isDivided ? this.#divide(element, style, around, { paints, clip, look }) : [{ node, paints }];
    if (isDivided) node.destroy();
    const isSeen = parts.map(part => this.#addPart(part, element, style, around, look)).includes(true);

    const isUnknown = parts.length > 0 && [paints.fill, paints.stroke].some(({ kind }) => kind === 'unknown');
    if (isSeen || hasPicture || isUnknown || hasMarkers(element, style))
      for (const kind of unseenOf(element, style, paints)) this.omit(kind);
    if (isSeen && isMixed(look, paints, isDivided)) this.omit('effect');
  }

  /** Several elements for a shape that none alone can show, the lowest first. */
  #divide(
    element: SVGGraphicsElement,
    style: CSSStyleDeclaration,
    { matrix }: Surroundings,
    { paints, clip, look }: { paints: SvgPaints; clip: Clip | undefined; look: PrintedLook },
  ): PaintedNode[] {
    const { scale = 1, isPrinted } = this.options;
    const isSeeThrough = Boolean(look.isSeeThrough);
    const linesAsAreas = Boolean(isPrinted && (look.isStretched || isSeeThrough || clip));
    const cut = { paints, clip, reading: this.#clips, matrix, scale, linesAsAreas, isSeeThrough };
    const parts = partsOfShape(element, style, cut).map(({ paints: own, ...record }) => ({
      node: new PathElement(null, record),
      paints: own,
    }));
    return isLineFirst(style) ? parts.reverse() : parts;
  }

  #addPart(
    { node, paints }: PaintedNode,
    element: SVGGraphicsElement,
    style: CSSStyleDeclaration,
    around: Surroundings,
    { miterLimit }: PrintedLook,
  ): boolean {
    applySvgPaint(node, style, element, { ...this.#paintContext(around), paints });
    if (miterLimit) node.setDisplayStyle({ stroke: { miterLimit } });
    node.addHitArea();
    node.toggleFill();
    node.shouldRedrawStroke = true;
    return this.#add(node, around);
  }

  /** One canvas element for one shape, in the shape's own coordinates. */
  createNode(element: SVGGraphicsElement, style: CSSStyleDeclaration): QGraphic | undefined {
    return newShapeNode(element, style, { newPath: () => this.#newPath(), maxSize: this.options.maxSize ?? 0 });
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
