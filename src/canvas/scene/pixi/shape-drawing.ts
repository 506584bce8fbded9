import { Color, type Container } from 'pixi.js';
import { Bounds } from '@/geometry/bounds';
import type { Triangles } from '@/geometry/triangulate';
import type { GraphicsData, GraphicsNode, LineStyle, ShapePath } from '..';
import type { LineForm } from './cut-triangles';
import { isLarge, trianglesOf } from './large-shapes';
import { destroyMeshes, drawLine, drawNativeLines, drawTriangles, seeThrough } from './shape-meshes';

/** The fill of a drawn shape, or its line. */
interface Piece {
  data: GraphicsData;
  isLine: boolean;
}

interface Part extends Piece {
  /** Which shape was drawn, and in which form. */
  shape: ShapePath;
  key: string;
  isSheer: boolean;
  drawing: Container;
}

/** How far a drawn curve may lie from the true one, in units of the canvas: a tenth of a pixel at 1,000 %. */
const TOLERANCE = 0.01;
/** Large curves show their corners first, and there are never many of them. */
const FINE_TOLERANCE = TOLERANCE / 16;
const LARGE = 50;
/** Traced pictures have thousands of curves, each of them short. */
const MOST_FINE_CURVES = 500;
/** Fainter than this nothing shows, however large the area: such fills are there for the pointer. */
const LEAST_ALPHA = 1 / 512;

/**
 * Draws the shapes of a graphics node: one white part for each fill and line, coloured by tints. Parts whose shape and
 * line form stay are kept, so hovering or recolouring a path of 300,000 points costs nothing.
 */
export class ShapeDrawing {
  #parts: Part[] = [];
  /** What was transparent so far hasn't been built yet. */
  #unseen: Piece[] = [];
  #scale = 1;
  #destroyed = false;

  constructor(
    private readonly container: Container,
    private readonly node: GraphicsNode,
    /** Large fills may come later, and then this is called; otherwise all is drawn at once. */
    private readonly onReady?: () => void,
  ) {}

  destroy(): void {
    this.#destroyed = true;
    for (const { drawing } of this.#parts) destroyMeshes(drawing);
    this.#parts = [];
  }

  get partCount(): number {
    return this.#parts.length;
  }

  /** `scale` is the node's own scale within the canvas: small shapes drawn large need finer curves. */
  updateShapes(scale: number): void {
    this.#scale = scale;
    const pieces = piecesOf(this.node);
    this.#unseen = pieces.filter(piece => !this.#alphaOf(piece));
    const former = this.#parts;
    this.#parts = pieces.flatMap(piece => (this.#alphaOf(piece) ? (this.#draw(piece, former) ?? []) : []));
    for (const { drawing } of former) destroyMeshes(drawing);
    this.#parts.forEach(({ drawing }, index) => {
      // Adding again what is there already would have the whole layer rebuilt.
      if (this.container.children[index] !== drawing) this.container.addChildAt(drawing, index);
    });
    this.updateColours();
  }

  updateColours(): void {
    const isNew = this.#unseen.some(piece => this.#alphaOf(piece) > 0);
    const changesForm = this.#parts.some(part => part.isSheer !== this.#isSheer(part));
    if (isNew || changesForm) return this.updateShapes(this.#scale);
    const { node } = this;
    for (const part of this.#parts) {
      const { drawing, isLine, data } = part;
      const style = isLine ? data.lineStyle : data.fillStyle;
      drawing.tint = multiply(style.color, style.tint ?? (isLine ? node.lineTint : node.fillTint));
      drawing.alpha = this.#alphaOf(part);
      drawing.visible = drawing.alpha > 0;
    }
  }

  #alphaOf({ data: { fillStyle, lineStyle }, isLine }: Piece): number {
    const { node } = this;
    if (node.isMask) return isLine ? 0 : 1;
    const alpha = isLine
      ? lineStyle.alpha * (lineStyle.tintAlpha ?? node.lineTintAlpha)
      : fillStyle.alpha * (fillStyle.tintAlpha ?? node.fillTintAlpha);
    return alpha < LEAST_ALPHA ? 0 : alpha;
  }

  /** A line that one can see through, be it by its colours or by its picture, or not at all. */
  #isSheer(piece: Piece): boolean {
    const { native, texture } = piece.data.lineStyle;
    const alpha = this.#alphaOf(piece);
    return piece.isLine && !native && alpha > 0 && (alpha < 1 || !!texture);
  }

  /** Takes from the former parts what it can use. */
  #draw(piece: Piece, former: Part[]): Part | undefined {
    const { data, isLine } = piece;
    const { shape } = data;
    const isSheer = this.#isSheer(piece);
    const tolerance = toleranceOf(shape, this.#scale);
    const key = [shape.version, tolerance, formOf(piece), isSheer].join(' ');

    const hasTexture = !!(isLine ? data.lineStyle : data.fillStyle).texture;
    const same = (part: Part) => part.shape === shape && part.isLine === isLine && part.key === key && !hasTexture;
    const kept = takeFirst(former, same);
    if (kept) return { ...kept, data };

    const drawing = isLine ? this.#drawLine(data, isSheer, tolerance) : this.#drawFill(data, tolerance);
    if (drawing) return { ...piece, shape, key, isSheer, drawing };
    // Until the new triangles are there the old ones stay, or a thin outline stands in for a line.
    const old = takeFirst(former, part => part.isLine === isLine);
    if (old) return { ...old, data, isSheer };
    return isLine
      ? { ...piece, shape, key: 'stands in', isSheer, drawing: drawNativeLines(shape.flat(tolerance)) }
      : undefined;
  }

  #drawFill({ shape, fillStyle }: GraphicsData, tolerance: number): Container | null {
    const triangles = this.#trianglesOf(shape, tolerance);
    return triangles && drawTriangles(triangles, fillStyle);
  }

  #drawLine(data: GraphicsData, isSheer: boolean, tolerance: number): Container | null {
    const { shape, lineStyle } = data;
    const isCut = !lineStyle.native && isLarge(shape, tolerance);
    const triangles = isCut ? this.#trianglesOf(shape, tolerance, lineFormOf(lineStyle)) : null;
    if (isCut && !triangles) return null;
    const line = triangles ? drawTriangles(triangles) : drawLine(data, tolerance);
    return isSheer ? seeThrough(line, area => drawTriangles(area, lineStyle)) : line;
  }

  #trianglesOf(shape: ShapePath, tolerance: number, line?: LineForm): Triangles | null {
    return trianglesOf(shape, tolerance, line, this.onReady && this.#cutIsReady);
  }

  #cutIsReady = () => {
    if (this.#destroyed) return;
    this.updateShapes(this.#scale);
    this.onReady?.();
  };
}

/** In the order in which they are drawn. */
function piecesOf({ graphicsData }: GraphicsNode): Piece[] {
  const pieces: Piece[] = [];
  for (const data of graphicsData) {
    const { shape, fillStyle, lineStyle } = data;
    if (shape.isEmpty) continue;
    if (fillStyle.visible) pieces.push({ data, isLine: false });
    if (lineStyle.visible && (lineStyle.width > 0 || lineStyle.native)) pieces.push({ data, isLine: true });
  }
  return pieces;
}

function takeFirst(parts: Part[], isWanted: (part: Part) => boolean): Part | undefined {
  const index = parts.findIndex(isWanted);
  return index < 0 ? undefined : parts.splice(index, 1)[0];
}

/** For a shape that is drawn larger than its own units say. */
function toleranceOf(shape: ShapePath, scale: number): number {
  const enlargement = 2 ** Math.round(Math.log2(scale || 1));
  return (isLargeCurve(shape, scale) ? FINE_TOLERANCE : TOLERANCE) / enlargement;
}

function isLargeCurve(shape: ShapePath, scale: number): boolean {
  if (shape.verbs.length > MOST_FINE_CURVES) return false;
  const bounds = new Bounds();
  shape.addToBounds(bounds);
  return Math.max(bounds.maxX - bounds.minX, bounds.maxY - bounds.minY) * scale > LARGE;
}

/** What another form asks for other meshes. */
function formOf({ data: { shape, lineStyle }, isLine }: Piece): string {
  if (!isLine) return shape.fillRule;
  const { dashArray, dashOffset, ...form } = lineFormOf(lineStyle);
  const dashes = dashArray ? `${dashArray.join()} from ${dashOffset}` : '';
  return `${lineStyle.native ? 'native' : Object.values(form).join()} ${dashes}`;
}

function lineFormOf({ width, cap, join, miterLimit, alignment, dashArray, dashOffset }: LineStyle): LineForm {
  return { width, cap, join, miterLimit, alignment, dashArray: dashArray && [...dashArray], dashOffset };
}

function multiply(one: number, other: number): number {
  if (one === 0xffffff) return other;
  if (other === 0xffffff) return one;
  return new Color(one).multiply(other).toNumber();
}
