import { Container, Graphics, Matrix as PixiMatrix, Mesh, MeshGeometry, Texture } from 'pixi.js';
import { dashPolyline, validDashArray } from '@/geometry/dashes';
import type { Triangles } from '@/geometry/triangulate';
import type { FillStyle, GraphicsData } from '..';
import { miterLimitOf, returnsToStart } from './cut-triangles';
import { countPoints } from './large-shapes';
import { textureOf } from './textures';

/** One-pixel outlines with more points than this are drawn as bare lines, which are built much faster. */
const MOST_BATCHED_POINTS = 400;

export function destroyMeshes(drawing: Container): void {
  drawing.mask = null;
  for (const inner of [...drawing.children]) destroyMeshes(inner);
  const geometry = drawing instanceof Mesh ? drawing.geometry : null;
  drawing.destroy();
  geometry?.destroy(true);
}

/**
 * A line overlaps itself at its corners and crossings, where it would show twice if one can see through it. So what is
 * drawn is an area around it, and the line cuts it out.
 */
export function seeThrough(line: Graphics | Mesh, drawArea: (area: Triangles) => Container): Container {
  const { minX, minY, maxX, maxY } = line.getLocalBounds();
  const positions = new Float32Array([minX, minY, maxX, minY, maxX, maxY, minX, maxY]);
  const area = drawArea({ positions, indices: new Uint32Array([0, 1, 2, 0, 2, 3]) });
  area.mask = line;
  const both = new Container();
  both.addChild(line, area);
  return both;
}

export function drawTriangles(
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
export function drawNativeLines(contours: readonly Float64Array[]): Mesh {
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

export function drawLine({ shape, lineStyle }: GraphicsData, tolerance: number): Graphics | Mesh {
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
