import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PathFillRule } from '@/geometry/path-kit';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import { BitmapElement } from '../../model/bitmap';
import { QGraphic } from '../../model/graphic';
import { CustomCurvePathElement, PathElement } from '../../model/path-element';
import { CircleElement, LineElement, RectElement } from '../../model/shapes';
import { getSvgPoints } from '../../model/shapes/svg-lengths';
import {
  applySvgLayerColor,
  applySvgPaint,
  parseSVGTextElement,
  resolveRectCornerRadii,
  type SvgPaintContext,
} from '../../model/svg-import';
import { SceneNode } from '../../scene';
import { clipElement, clipsOf, type Clip } from './clips';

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
}

/** What holds for everything inside a group. */
interface Surroundings {
  opacity: number;
  clips: readonly Clip[];
  scale: number;
}

const LONGEST_TURN = 30;
const turn = () => new Promise(resolve => setTimeout(resolve));

const GRAPHICS = new Set([...'circle ellipse line polyline polygon rect path image text'.split(' ')]);
const GROUPS = new Set(['svg', 'g', 'a', 'switch']);

const isInvisible = (paint: string) => !paint || paint === 'none' || /^rgba\(.*, 0\)$/.test(paint);

/**
 * Makes elements of a drawing that is part of the page, where the browser tells styles, lengths and places. Groups leave
 * no trace but in their elements.
 */
export class SvgScene {
  readonly root = new SceneNode();
  readonly #toRoot: Matrix;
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
    await this.populateSceneRecursive(this.content, { opacity: 1, clips: [], scale: 1 });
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
    if (!isGroup && !GRAPHICS.has(name)) return;
    const style = getComputedStyle(element);
    if (style.display === 'none') return;
    const matrix = this.#matrixWithinRoot(element as SVGGraphicsElement);
    const clips = clipsOf(element as SVGGraphicsElement, style, matrix, around.clips, kind => this.omit(kind));
    if (isGroup) {
      const opacity = element === this.content ? 1 : around.opacity * (Number.parseFloat(style.opacity) || 0);
      const inside = { opacity, clips, scale: scaleOf(matrix) };
      const children = name === 'switch' ? [...element.children].filter(isOffered).slice(0, 1) : element.children;
      for (const child of children) await this.populateSceneRecursive(child, inside);
      return;
    }
    if (style.visibility !== 'visible') return;
    if (performance.now() - this.#began > LONGEST_TURN) {
      await turn();
      this.#began = performance.now();
    }
    for (const node of await this.#makeElements(element as SVGGraphicsElement, style, matrix, around))
      if (node.isVaild() && node.isValid) {
        node.setFromMatrix(matrix.clone().append(node.localTransform));
        const { element: clipped, isWhole } = clipElement(node, clips);
        if (!isWhole) this.omit('clip');
        if (clipped) this.root.addChild(clipped);
        if (clipped !== node) node.destroy();
      } else node.destroy();
  }

  #matrixWithinRoot(element: SVGGraphicsElement): Matrix {
    return this.#toRoot.clone().append(matrixOf(element.getScreenCTM()));
  }

  async #makeElements(
    element: SVGGraphicsElement,
    style: CSSStyleDeclaration,
    matrix: Matrix,
    { opacity, scale: parentScale }: Surroundings,
  ): Promise<SceneElement[]> {
    const { parseColor = true, lossFonts, scale } = this.options;
    const context: SvgPaintContext = { scale, opacity, parentScale, ownScale: scaleOf(matrix) };
    if (element.localName === 'text') {
      const holder = new SceneNode();
      const text = element as unknown as SVGTextContentElement;
      parseSVGTextElement(text, holder, { computedStyle: style, withColor: parseColor, lossFonts }, context);
      return [...holder.children] as SceneElement[];
    }
    const node = await this.createNode(element, style);
    if (!node) return [];
    if (node.type !== DISPLAY_TYPE.BITMAP) {
      const stroke = Number.parseFloat(style.strokeWidth) === 0 || isInvisible(style.stroke) ? 'none' : style.stroke;
      const fill = isInvisible(style.fill) ? 'none' : style.fill;
      applySvgLayerColor(node as never, { stroke, fill }, parseColor);
      if (style.markerStart !== 'none' || style.markerMid !== 'none' || style.markerEnd !== 'none') this.omit('marker');
    }
    applySvgPaint(node, style, element, context);
    node.addHitArea?.();
    if (node instanceof QGraphic) node.toggleFill();
    node.shouldRedrawStroke = true;
    return [node];
  }

  /** One canvas element for one shape or picture, in the shape's own coordinates. */
  async createNode(element: SVGGraphicsElement, style: CSSStyleDeclaration): Promise<SceneElement | undefined> {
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
      case 'image':
        return this.#loadImage(element as SVGImageElement);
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

  async #loadImage(image: SVGImageElement): Promise<SceneElement | undefined> {
    const address = (image.getAttribute('href') ?? image.getAttribute('xlink:href') ?? '').trim();
    if (!address.startsWith('data:')) {
      this.omit('image');
      return undefined;
    }
    const bitmap = new BitmapElement(address);
    await bitmap.ready;
    if (!bitmap.getTextureImageSource()) {
      this.omit('image');
      return undefined;
    }
    bitmap.embedImage(image);
    return bitmap as unknown as SceneElement;
  }
}

function drawn(node: PathElement, embed: (node: PathElement) => void): PathElement {
  embed(node);
  node.originStrokeLocalBounds.copyFrom(node.getLocalBounds());
  return node;
}

/** The first part of a `switch` that nothing of other programs is needed for is the one that is shown. */
const isOffered = (element: Element) => !element.hasAttribute('requiredExtensions');

function matrixOf(matrix: DOMMatrix | SVGMatrix | null): Matrix {
  return matrix ? new Matrix(matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f) : new Matrix();
}

/** How much longer lines become; a turn or a mirror makes no difference. */
const scaleOf = ({ a, b, c, d }: MatrixLike) => Math.sqrt(Math.abs(a * d - b * c));
