import { Color, Container, Graphics, Matrix as PixiMatrix, Mesh, MeshGeometry, Texture } from 'pixi.js';
import { dashPolyline, validDashArray } from '../../geometry/dashes';
import type { Triangles } from '../../geometry/triangulate';
import type { GraphicsNode, GraphicsData } from '..';
import { fillTriangles } from './fill-triangles';
import { textureOf } from './textures';

interface Part {
  key: string;
  shape: object;
  drawing: Graphics | Mesh;
  line: boolean;
  data: GraphicsData;
}

/** How far a drawn curve may lie from the true one, in units of the canvas: below a tenth of a pixel at the largest zoom. */
const TOLERANCE = 0.01;
/** One-pixel outlines with more points than this are drawn as bare lines, which are built much faster. */
const MOST_BATCHED_POINTS = 400;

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
    const tolerance = TOLERANCE / 2 ** Math.round(Math.log2(scale || 1));
    this.#scale = scale;
    this.#unseen = [];
    const add = (data: GraphicsData, line: boolean, form: string) => {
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
        add(data, true, (native ? 'native' : [width, cap, join, miterLimit, alignment].join()) + dashes);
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
    if (this.#unseen.some(({ data, line }) => this.#alphaOf(data, line) > 0)) return this.updateShapes(this.#scale);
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
    return line
      ? lineStyle.alpha * (lineStyle.tintAlpha ?? node.lineTintAlpha)
      : fillStyle.alpha * (fillStyle.tintAlpha ?? node.fillTintAlpha);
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
    if (line) return { key, shape: data.shape, line, data, drawing: drawLine(data, tolerance) };
    const triangles = fillTriangles(data.shape, tolerance, this.onReady && this.#fillIsReady);
    if (triangles) return { key, shape: data.shape, line, data, drawing: drawFill(data, triangles) };
    // Until the new fill is there the old one stays.
    const old = kept.findIndex(part => !part.line);
    return old < 0 ? null : { ...kept.splice(old, 1)[0], data };
  }

  #fillIsReady = () => {
    if (this.#destroyed) return;
    this.updateShapes(this.#scale);
    this.onReady?.();
  };
}

function destroyPart(drawing: Graphics | Mesh): void {
  const geometry = drawing instanceof Mesh ? drawing.geometry : null;
  drawing.destroy();
  geometry?.destroy(true);
}

function drawFill({ fillStyle }: GraphicsData, { positions, indices }: Triangles): Graphics | Mesh {
  // A line encloses nothing, and a mesh without triangles is an error.
  if (!indices.length) return new Graphics();
  const uvs = new Float32Array(positions.length);
  let texture: Texture = Texture.WHITE;
  if (fillStyle.texture) {
    texture = textureOf(fillStyle.texture);
    const { width, height } = fillStyle.texture;
    const { a, b, c, d, tx, ty } = fillStyle.matrix?.clone().invert() ?? new PixiMatrix();
    for (let i = 0; i < positions.length; i += 2) {
      const x = positions[i];
      const y = positions[i + 1];
      uvs[i] = (a * x + c * y + tx) / width;
      uvs[i + 1] = (b * x + d * y + ty) / height;
    }
  }
  return new Mesh({ geometry: new MeshGeometry({ positions, uvs, indices }), texture });
}

/** Lines of one pixel as pairs of points. */
function drawNativeLines(contours: readonly Float64Array[], count: number): Mesh {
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
  const geometry = new MeshGeometry({ positions, indices, topology: 'line-list' });
  return new Mesh({ geometry, texture: Texture.WHITE });
}

function drawLine({ shape, lineStyle }: GraphicsData, tolerance: number): Graphics | Mesh {
  const { dashArray, dashOffset } = lineStyle;
  const isDashed = validDashArray(dashArray).length > 0;
  const contours = shape.flat(tolerance);
  if (lineStyle.native && !isDashed && !lineStyle.texture) {
    const count = contours.reduce((sum, { length }) => sum + length / 2, 0);
    if (count > MOST_BATCHED_POINTS) return drawNativeLines(contours, count);
  }
  const graphics = new Graphics();
  for (const points of contours) {
    const last = points.length - 2;
    const closed = last > 2 && points[0] === points[last] && points[1] === points[last + 1];
    if (isDashed) {
      for (const dash of dashPolyline(points, { dashArray, dashOffset, closed })) graphics.poly(dash, false);
      continue;
    }
    graphics.poly(Array.from(closed ? points.subarray(0, last) : points), closed);
  }
  const { native, width, cap, join, miterLimit, alignment, texture, matrix } = lineStyle;
  graphics.stroke({
    color: 0xffffff,
    width: native ? 1 : width,
    pixelLine: native,
    cap,
    join,
    miterLimit,
    alignment: 1 - alignment,
    ...(texture && {
      texture: textureOf(texture),
      matrix: matrix ? new PixiMatrix(matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx, matrix.ty) : undefined,
      textureSpace: 'global' as const,
    }),
  });
  return graphics;
}

function multiply(one: number, other: number): number {
  if (one === 0xffffff) return other;
  if (other === 0xffffff) return one;
  return new Color(one).multiply(other).toNumber();
}
