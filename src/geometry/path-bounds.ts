import { Bounds } from './bounds';
import type { CommandVisitor } from './command-list';
import { cubicAt, cubicExtremes, quadraticAt } from './cubics';
import type { MatrixLike } from './matrix';
import { scanPathText } from './path-text';
import { PathCommandWalker } from './path-walker';
import type { Rectangle } from './rectangle';

function addCubicExtremes(p0: number, p1: number, p2: number, p3: number, add: (value: number) => void): void {
  const low = Math.min(p0, p3);
  const high = Math.max(p0, p3);
  if (p1 >= low && p1 <= high && p2 >= low && p2 <= high) return;
  for (const t of cubicExtremes(p0, p1, p2, p3)) add(cubicAt(t, p0, p1, p2, p3));
}

function addQuadraticExtreme(p0: number, p1: number, p2: number, add: (value: number) => void): void {
  const t = (p0 - p1) / (p0 - 2 * p1 + p2);
  if (t > 0 && t < 1) add(quadraticAt(t, p0, p1, p2));
}

export interface PathBoundsOptions {
  matrix?: MatrixLike | null;
  /** Measures the curves themselves instead of their control points. */
  isTight?: boolean;
}

/** The box of the path whose commands `forEachCommand` visits. */
export function measureCommands(
  forEachCommand: (visit: CommandVisitor) => void,
  { matrix, isTight }: PathBoundsOptions = {},
): Bounds {
  const bounds = new Bounds();
  const { a, b, c, d, tx, ty } = matrix ?? { a: 1, b: 0, c: 0, d: 1, tx: 0, ty: 0 };
  let lastX = 0;
  let lastY = 0;
  const addX = (x: number) => bounds.add(x, lastY);
  const addY = (y: number) => bounds.add(lastX, y);
  const add = (x: number, y: number) => {
    lastX = a * x + c * y + tx;
    lastY = b * x + d * y + ty;
    bounds.add(lastX, lastY);
  };
  const walker = new PathCommandWalker({
    path: {
      moveTo: add,
      lineTo: add,
      quadraticCurveTo(cpx, cpy, x, y) {
        const fromX = lastX;
        const fromY = lastY;
        if (!isTight) add(cpx, cpy);
        add(x, y);
        if (isTight) {
          addQuadraticExtreme(fromX, a * cpx + c * cpy + tx, lastX, addX);
          addQuadraticExtreme(fromY, b * cpx + d * cpy + ty, lastY, addY);
        }
      },
      bezierCurveTo(cp1x, cp1y, cp2x, cp2y, x, y) {
        const fromX = lastX;
        const fromY = lastY;
        if (!isTight) {
          add(cp1x, cp1y);
          add(cp2x, cp2y);
        }
        add(x, y);
        if (isTight) {
          addCubicExtremes(fromX, a * cp1x + c * cp1y + tx, a * cp2x + c * cp2y + tx, lastX, addX);
          addCubicExtremes(fromY, b * cp1x + d * cp1y + ty, b * cp2x + d * cp2y + ty, lastY, addY);
        }
      },
      closePath({ startX, startY }) {
        lastX = a * startX + c * startY + tx;
        lastY = b * startX + d * startY + ty;
      },
    },
  });
  forEachCommand(command => walker.nextCommand(command));
  return bounds;
}

/** The box of a path given as text or as anything with a text form; 0 × 0 at the origin for an empty one. */
export function getPathBounds(path: unknown, options: PathBoundsOptions = {}): Rectangle {
  const data = path as { forEachCommand?(visit: CommandVisitor): void } | null | undefined;
  const bounds = measureCommands(
    visit => (data?.forEachCommand ? data.forEachCommand(visit) : scanPathText(String(path ?? ''), visit)),
    options,
  );
  return bounds.getRectangle();
}

/** The geometric box of path text, as an SVG engine measures it. */
export function getPathDomBBox(d: string): Rectangle {
  return getPathBounds(d, { isTight: true });
}
