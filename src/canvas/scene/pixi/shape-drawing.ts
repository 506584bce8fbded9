import { Color, Container, Graphics, Matrix as PixiMatrix, Mesh, MeshGeometry, Texture } from 'pixi.js';
import { Bounds } from '@/geometry/bounds';
import { dashPolyline, validDashArray } from '@/geometry/dashes';
import type { Triangles } from '@/geometry/triangulate';
import type { FillStyle, GraphicsData, GraphicsNode, LineStyle, ShapePath } from '..';
import { miterLimitOf, returnsToStart, type LineForm } from './cut-triangles';
import { countPoints, isLarge, trianglesOf } from './large-shapes';
import { textureOf } from './textures';

interface Part {
  key: string;
  shape: object;
  drawing: Container;
  line: boolean;
  isSheer: boolean;
  data: GraphicsData;
}

/** How far a drawn curve may lie from the true one, in units of the canvas: a tenth of a pixel at 1,000 %. */
const TOLERANCE = 0.01;
/** Large curves show their corners first, and there are never many of them. */
const FINE_TOLERANCE = TOLERANCE / 16;
const LARGE = 50;
/** Traced pictures have thousands of curves, each of them short. */
const MOST_FINE_CURVES = 500;
/** One-pixel outlines with more points than this are drawn as bare lines, which are built much faster. */
const MOST_BATCHED_POINTS = 400;
/** Fainter than this nothing shows, however large the area: such fills are there for the pointer. */
const LEAST_ALPHA = 1 / 512;

/**
 * Draws the shapes of a graphics node: one white piece for each fill and line, coloured by tints. Pieces whose shape and
 * line form stay are kept, so hovering or recolouring a path of 300,000 points costs nothing.
 */
export class ShapeDrawing {
  #parts: Part[] = [];
  #unseen: { data: GraphicsData; line: boolean }[] = [];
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
    for (const { drawing } of this.#parts) destroyPart(drawing);
    this.#parts = [];
  }

  /** `scale` is the node's own scale within the canvas: small shapes drawn large need finer curves. */
  updateShapes(scale: number): void {
    const kept = this.#parts;
    const next: Part[] = [];
    const enlargement = 2 ** Math.round(Math.log2(scale || 1));
    this.#scale = scale;
    this.#unseen = [];
    const add = (data: GraphicsData, line: boolean, form: string) => {
      const tolerance = (isLargeCurve(data.shape, scale) ? FINE_TOLERANCE : TOLERANCE) / enlargement;
      if (this.#alphaOf(data, line) > 0) {
        const part = this.#part(kept, data, line, `${data.shape.version} ${tolerance} ${form}`, tolerance);
        if (part) next.push(part);
      } else this.#unseen.push({ data, line });
    };
    for (const data of this.node.graphicsData) {
      const { shape, fillStyle, lineStyle } = data;
      if (shape.isEmpty) continue;
      if (fillStyle.visible) add(data, false, shape.fillRule);
      if (lineStyle.visible && (lineStyle.width > 0 || lineStyle.native)) {
        const { native, width, cap, join, miterLimit, alignment, dashArray, dashOffset } = lineStyle;
        const dashes = dashArray ? `${dashArray} from ${dashOffset}` : '';
        const form = native ? 'native' : [width, cap, join, miterLimit, alignment].join();
        add(data, true, `${form}${dashes}${this.#isSheer(data) ? ' sheer' : ''}`);
      }
    }
    for (const part of kept) if (!next.includes(part)) destroyPart(part.drawing);
    this.#parts = next;
    next.forEach(({ drawing }, index) => {
      // Adding again what is there already would have the whole layer rebuilt.
      if (this.container.children[index] !== drawing) this.container.addChildAt(drawing, index);
    });
    this.updateColours();
  }

  updateColours(): void {
    // What was transparent so far hasn't been built yet.
    const isNew = this.#unseen.some(({ data, line }) => this.#alphaOf(data, line) > 0);
    const changesForm = this.#parts.some(({ data, line, isSheer }) => line && isSheer !== this.#isSheer(data));
    if (isNew || changesForm) return this.updateShapes(this.#scale);
    const { node } = this;
    for (const { drawing, line, data } of this.#parts) {
      const style = line ? data.lineStyle : data.fillStyle;
      drawing.tint = multiply(style.color, style.tint ?? (line ? node.lineTint : node.fillTint));
      drawing.alpha = this.#alphaOf(data, line);
      drawing.visible = drawing.alpha > 0;
    }
  }

  #alphaOf({ fillStyle, lineStyle }: GraphicsData, line: boolean): number {
    const { node } = this;
    if (node.isMask) return line ? 0 : 1;
    const alpha = line
      ? lineStyle.alpha * (lineStyle.tintAlpha ?? node.lineTintAlpha)
      : fillStyle.alpha * (fillStyle.tintAlpha ?? node.fillTintAlpha);
    return alpha < LEAST_ALPHA ? 0 : alpha;
  }

  /** A line that one can see through, be it by its colours or by its picture, or not at all. */
  #isSheer(data: GraphicsData): boolean {
    const { native, texture } = data.lineStyle;
    const alpha = this.#alphaOf(data, true);
    return !native && alpha > 0 && (alpha < 1 || !!texture);
  }

  get partCount(): number {
    return this.#parts.length;
  }

  #part(kept: Part[], data: GraphicsData, line: boolean, key: string, tolerance: number): Part | null {
    const style = line ? data.lineStyle : data.fillStyle;
    const found = kept.find(
      part => part.shape === data.shape && part.line === line && part.key === key && !style.texture,
    );
    if (found) {
      kept.splice(kept.indexOf(found), 1);
      found.data = data;
      return found;
    }
    const isSheer = line && this.#isSheer(data);
    const part = (drawing: Container, partKey = key): Part => ({
      key: partKey,
      shape: data.shape,
      line,
      isSheer,
      data,
      drawing,
    });
    const partOfLine = (drawing: Graphics | Mesh) =>
      part(isSheer ? seeThrough(drawing, area => drawTriangles(area, style)) : drawing);
    const isCut = !line || (!data.lineStyle.native && isLarge(data.shape, tolerance));
    if (!isCut) return partOfLine(drawLine(data, tolerance));
    const form = line ? lineFormOf(data.lineStyle) : undefined;
    const triangles = trianglesOf(data.shape, tolerance, form, this.onReady && this.#cutIsReady);
    if (triangles) return line ? partOfLine(drawTriangles(triangles)) : part(drawTriangles(triangles, style));
    // Until the new triangles are there the old ones stay, or a thin outline stands in for a line.
    const old = kept.findIndex(other => other.line === line);
    if (old >= 0) return { ...kept.splice(old, 1)[0], data, isSheer };
    return line ? part(drawNativeLines(data.shape.flat(tolerance)), 'stands in') : null;
  }

  #cutIsReady = () => {
    if (this.#destroyed) return;
    this.updateShapes(this.#scale);
    this.onReady?.();
  };
}

function isLargeCurve(shape: ShapePath, scale: number): boolean {
  if (shape.verbs.length > MOST_FINE_CURVES) return false;
  const bounds = new Bounds();
  shape.addToBounds(bounds);
  return Math.max(bounds.maxX - bounds.minX, bounds.maxY - bounds.minY) * scale > LARGE;
}

function lineFormOf({ width, cap, join, miterLimit, alignment, dashArray, dashOffset }: LineStyle): LineForm {
  return { width, cap, join, miterLimit, alignment, dashArray: dashArray && [...dashArray], dashOffset };
}

function destroyPart(drawing: Container): void {
  drawing.mask = null;
  for (const inner of [...drawing.children]) destroyPart(inner);
  const geometry = drawing instanceof Mesh ? drawing.geometry : null;
  drawing.destroy();
  geometry?.destroy(true);
}

/**
 * A line overlaps itself at its corners and crossings, where it would show twice if one can see through it. So what is
 * drawn is an area around it, and the line cuts it out.
 */
function seeThrough(line: Graphics | Mesh, drawArea: (area: Triangles) => Container): Container {
  const { minX, minY, maxX, maxY } = line.getLocalBounds();
  const positions = new Float32Array([minX, minY, maxX, minY, maxX, maxY, minX, maxY]);
  const area = drawArea({ positions, indices: new Uint32Array([0, 1, 2, 0, 2, 3]) });
  area.mask = line;
  const both = new Container();
  both.addChild(line, area);
  return both;
}

function drawTriangles(
  { positions, indices }: Triangles,
  { texture: picture, matrix }: Pick<FillStyle, 'texture' | 'matrix'> = {},
): Graphics | Mesh {
  // A line encloses nothing, and a mesh without triangles is an error.
  if (!indices.length) return new Graphics();
  if (!picture) return plainMesh(positions, indices, 'triangle-list');
  const uvs = new Float32Array(positions.length);
  const { width, height } = picture;
  const { a, b, c, d, tx, ty } = matrix?.clone().invert() ?? new PixiMatrix();
  for (let i = 0; i < positions.length; i += 2) {
    const x = positions[i];
    const y = positions[i + 1];
    uvs[i] = (a * x + c * y + tx) / width;
    uvs[i + 1] = (b * x + d * y + ty) / height;
  }
  return new Mesh({ geometry: new MeshGeometry({ positions, uvs, indices }), texture: textureOf(picture) });
}

function plainMesh(positions: Float32Array, indices: Uint32Array, topology: 'triangle-list' | 'line-list'): Mesh {
  const isLarge = positions.length / 2 > MOST_BATCHED_POINTS;
  const geometry = new MeshGeometry({ positions, indices, topology, uvs: isLarge ? new Float32Array(2) : undefined });
  // A white texture is white everywhere: the positions do for its coordinates, and needn't be stored twice.
  if (isLarge) geometry.attributes.aUV.buffer = geometry.attributes.aPosition.buffer;
  else geometry.batchMode = 'batch';
  return new Mesh({ geometry, texture: Texture.WHITE });
}

/** Lines of one pixel as pairs of points. */
function drawNativeLines(contours: readonly Float64Array[]): Mesh {
  const count = countPoints(contours);
  const positions = new Float32Array(count * 2);
  const indices = new Uint32Array((count - contours.length) * 2);
  let point = 0;
  let index = 0;
  for (const contour of contours) {
    positions.set(contour, point * 2);
    for (const end = point + contour.length / 2 - 1; point < end; point++) {
      indices[index++] = point;
      indices[index++] = point + 1;
    }
    point++;
  }
  return plainMesh(positions, indices, 'line-list');
}

function drawLine({ shape, lineStyle }: GraphicsData, tolerance: number): Graphics | Mesh {
  const { dashArray, dashOffset } = lineStyle;
  const isDashed = validDashArray(dashArray).length > 0;
  const contours = shape.flat(tolerance);
  if (lineStyle.native && !isDashed && !lineStyle.texture && countPoints(contours) > MOST_BATCHED_POINTS)
    return drawNativeLines(contours);
  const graphics = new Graphics();
  for (const points of contours) {
    const closed = returnsToStart(points);
    if (isDashed) {
      for (const dash of dashPolyline(points, { dashArray, dashOffset, closed })) graphics.poly(dash, false);
      continue;
    }
    graphics.poly(Array.from(closed ? points.subarray(0, -2) : points), closed);
  }
  const { native, width, cap, join, alignment } = lineStyle;
  graphics.stroke({
    color: 0xffffff,
    width: native ? 1 : width,
    pixelLine: native,
    cap,
    join,
    miterLimit: miterLimitOf(lineStyle),
    alignment: 1 - alignment,
  });
  return graphics;
}

function multiply(one: number, other: number): number {
  if (one === 0xffffff) return other;
  if (other === 0xffffff) return one;
  return new Color(one).multiply(other).toNumber();
}
