import libtess from 'libtess';
import { Bounds } from './bounds';
import { UnionFind } from './union-find';

/** Triangles of an area that contours enclose. */
export interface Triangles {
  /** x, y, x, y … */
  positions: Float32Array;
  indices: Uint32Array;
}

/** Whether one contour turns one way all round and only once, so that a fan of triangles fills it. */
function isConvex(points: Float64Array): boolean {
  const n = points.length / 2;
  let sign = 0;
  let turning = 0;
  let [px, py] = [0, 0];
  for (let i = 0; i <= n; i++) {
    const a = (i % n) * 2;
    const b = ((i + 1) % n) * 2;
    const dx = points[b] - points[a];
    const dy = points[b + 1] - points[a + 1];
    if (dx === 0 && dy === 0) continue;
    if (px || py) {
      const cross = px * dy - py * dx;
      const turn = Math.atan2(cross, px * dx + py * dy);
      turning += turn;
      if (Math.abs(turn) > 1e-9) {
        if (sign && Math.sign(cross) !== sign) return false;
        sign = Math.sign(cross);
      }
    }
    px = dx;
    py = dy;
  }
  return Math.abs(turning) < Math.PI * 2 * 1.5;
}

/**
 * Contours whose boxes touch, directly or through others. Such groups are filled on their own, which takes far less time
 * than all at once: the tesselator looks through every edge that it crosses at the same height.
 */
function groupByBoxes(contours: readonly Float64Array[]): Float64Array[][] {
  const boxed = contours.map(points => ({ points, box: new Bounds().addPoints(points) }));
  boxed.sort((one, other) => one.box.minX - other.box.minX);
  const groups = new UnionFind(boxed.length);
  /** What reaches as far to the right as the present one begins. */
  let open: number[] = [];
  boxed.forEach(({ box }, index) => {
    open = open.filter(other => boxed[other].box.maxX >= box.minX);
    for (const other of open) {
      const { minY, maxY } = boxed[other].box;
      if (minY <= box.maxY && maxY >= box.minY) groups.union(other, index);
    }
    open.push(index);
  });
  return groups.group(boxed).map(group => group.map(({ points }) => points));
}

function join(parts: readonly Triangles[]): Triangles {
  const count = (key: keyof Triangles) => parts.reduce((sum, part) => sum + part[key].length, 0);
  const positions = new Float32Array(count('positions'));
  const indices = new Uint32Array(count('indices'));
  let point = 0;
  let index = 0;
  for (const part of parts) {
    positions.set(part.positions, point * 2);
    for (const value of part.indices) indices[index++] = value + point;
    point += part.positions.length / 2;
  }
  return { positions, indices };
}

export function triangulate(contours: readonly Float64Array[], fillRule: 'evenodd' | 'nonzero' = 'evenodd'): Triangles {
  if (contours.length < 2) return fillTogether(contours, fillRule);
  const groups = groupByBoxes(contours);
  return groups.length > 1
    ? join(groups.map(group => fillTogether(group, fillRule)))
    : fillTogether(contours, fillRule);
}

function fillTogether(contours: readonly Float64Array[], fillRule: 'evenodd' | 'nonzero'): Triangles {
  if (contours.length === 1 && isConvex(contours[0])) {
    const count = contours[0].length / 2;
    const indices = new Uint32Array(Math.max(0, count - 2) * 3);
    for (let i = 0; i < count - 2; i++) indices.set([0, i + 1, i + 2], i * 3);
    return { positions: Float32Array.from(contours[0]), indices };
  }
  const positions: number[] = [];
  const indices: number[] = [];
  const tesselator = new libtess.GluTesselator();
  tesselator.gluTessCallback(libtess.gluEnum.GLU_TESS_VERTEX_DATA, (index: number) => void indices.push(index));
  tesselator.gluTessCallback(libtess.gluEnum.GLU_TESS_COMBINE, ([x, y]: number[]) => positions.push(x, y) / 2 - 1);
  // With this callback set the tesselator gives single triangles only.
  tesselator.gluTessCallback(libtess.gluEnum.GLU_TESS_EDGE_FLAG, () => {});
  const { GLU_TESS_WINDING_ODD, GLU_TESS_WINDING_NONZERO } = libtess.windingRule;
  tesselator.gluTessProperty(
    libtess.gluEnum.GLU_TESS_WINDING_RULE,
    fillRule === 'evenodd' ? GLU_TESS_WINDING_ODD : GLU_TESS_WINDING_NONZERO,
  );
  tesselator.gluTessNormal(0, 0, 1);
  tesselator.gluTessBeginPolygon(null);
  for (const contour of contours) {
    tesselator.gluTessBeginContour();
    for (let i = 0; i < contour.length; i += 2) {
      const index = positions.push(contour[i], contour[i + 1]) / 2 - 1;
      tesselator.gluTessVertex([contour[i], contour[i + 1], 0], index);
    }
    tesselator.gluTessEndContour();
  }
  tesselator.gluTessEndPolygon();
  return { positions: new Float32Array(positions), indices: new Uint32Array(indices) };
}
