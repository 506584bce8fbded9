import { Color, Container, Graphics, Matrix as PixiMatrix, Mesh, MeshGeometry, Texture } from 'pixi.js';
import { dashPolyline, validDashArray } from '../../geometry/dashes';
import { triangulate } from '../../geometry/triangulate';
import type { GraphicsNode, GraphicsData } from '..';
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

/**
 * Draws the shapes of a graphics node: one white piece for each fill and line, coloured by tints. Pieces whose shape and
 * line form stay are kept, so hovering or recolouring a path of 300,000 points costs nothing.
 */
export class ShapeDrawing {
  #parts: Part[] = [];
  #unseen: { data: GraphicsData; line: boolean }[] = [];
  #scale = 1;

  constructor(
    private readonly container: Container,
    private readonly node: GraphicsNode,
  ) {}

  /** `scale` is the node's own scale within the canvas: small shapes drawn large need finer curves. */
  updateShapes(scale: number): void {
    const kept = this.#parts;
    const next: Part[] = [];
    const tolerance = TOLERANCE / 2 ** Math.round(Math.log2(scale || 1));
    this.#scale = scale;
    this.#unseen = [];
    const add = (data: GraphicsData, line: boolean, form: string) => {
      if (this.#alphaOf(data, line) > 0)
        next.push(this.#part(kept, data, line, `${data.shape.version} ${tolerance} ${form}`, tolerance));
      else this.#unseen.push({ data, line });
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
    for (const part of kept) if (!next.includes(part)) part.drawing.destroy();
    this.#parts = next;
    next.forEach(({ drawing }, index) => this.container.addChildAt(drawing, index));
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

  #part(kept: Part[], data: GraphicsData, line: boolean, key: string, tolerance: number): Part {
    const style = line ? data.lineStyle : data.fillStyle;
    const found = kept.find(
      part => part.shape === data.shape && part.line === line && part.key === key && !style.texture,
    );
    if (found) {
      kept.splice(kept.indexOf(found), 1);
      found.data = data;
      return found;
    }
    const drawing = line ? drawLine(data, tolerance) : drawFill(data, tolerance);
    return { key, shape: data.shape, line, data, drawing };
  }
}

function drawFill({ shape, fillStyle }: GraphicsData, tolerance: number): Graphics | Mesh {
  const { positions, indices } = triangulate(shape.flat(tolerance), shape.fillRule);
  // A line encloses nothing, and a mesh without triangles is an error.
  if (!indices.length) return new Graphics();
  const uvs = new Float32Array(positions.length);
  let texture: Texture = Texture.WHITE;
  if (fillStyle.texture) {
    texture = textureOf(fillStyle.texture);
    const { width, height } = fillStyle.texture;
    const toTexture = fillStyle.matrix?.clone().invert();
    for (let i = 0; i < positions.length; i += 2) {
      const point = { x: positions[i], y: positions[i + 1] };
      const { x, y } = toTexture ? toTexture.apply(point) : point;
      uvs[i] = x / width;
      uvs[i + 1] = y / height;
    }
  }
  return new Mesh({ geometry: new MeshGeometry({ positions, uvs, indices }), texture });
}

function drawLine({ shape, lineStyle }: GraphicsData, tolerance: number): Graphics {
  const graphics = new Graphics();
  const { dashArray, dashOffset } = lineStyle;
  const isDashed = validDashArray(dashArray).length > 0;
  for (const points of shape.flat(tolerance)) {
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
