import { Color, Container, Graphics, Matrix as PixiMatrix, Mesh, MeshGeometry, Texture } from 'pixi.js';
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

  constructor(
    private readonly container: Container,
    private readonly node: GraphicsNode,
  ) {}

  /** `scale` is the node's own scale within the canvas: small shapes drawn large need finer curves. */
  updateShapes(scale: number): void {
    const kept = this.#parts;
    const next: Part[] = [];
    const tolerance = TOLERANCE / 2 ** Math.max(0, Math.round(Math.log2(scale || 1)));
    for (const data of this.node.graphicsData) {
      const { shape, fillStyle, lineStyle } = data;
      if (shape.isEmpty) continue;
      if (fillStyle.visible) next.push(this.#part(kept, data, false, `${shape.version} ${tolerance}`, tolerance));
      if (lineStyle.visible && (lineStyle.width > 0 || lineStyle.native)) {
        const { native, width, cap, join, miterLimit, alignment } = lineStyle;
        const form = native ? 'native' : [width, cap, join, miterLimit, alignment].join();
        next.push(this.#part(kept, data, true, `${shape.version} ${tolerance} ${form}`, tolerance));
      }
    }
    for (const part of kept) if (!next.includes(part)) part.drawing.destroy();
    this.#parts = next;
    next.forEach(({ drawing }, index) => this.container.addChildAt(drawing, index));
    this.updateColours();
  }

  updateColours(): void {
    const { node } = this;
    for (const { drawing, line, data } of this.#parts) {
      const style = line ? data.lineStyle : data.fillStyle;
      const tint = style.tint ?? (line ? node.lineTint : node.fillTint);
      const alpha = style.tintAlpha ?? (line ? node.lineTintAlpha : node.fillTintAlpha);
      drawing.tint = multiply(style.color, tint);
      drawing.alpha = style.alpha * alpha;
      drawing.visible = drawing.alpha > 0;
    }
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

function drawFill({ shape, fillStyle }: GraphicsData, tolerance: number): Mesh {
  const { positions, indices } = triangulate(shape.flat(tolerance));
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
  for (const points of shape.flat(tolerance)) {
    const last = points.length - 2;
    const closed = last > 2 && points[0] === points[last] && points[1] === points[last + 1];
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
