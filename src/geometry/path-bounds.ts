import { Bounds } from './bounds';
import type { CommandVisitor } from './command-list';
import { cubicAt, cubicExtremes, quadraticAt } from './cubics';
import type { MatrixLike } from './matrix';
import type { PathConsumer, PathPosition } from './path-command';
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

/** Measures what a walker visits. */
class BoxMeter implements PathConsumer {
  readonly bounds = new Bounds();
  readonly #matrix: MatrixLike;
  readonly #isTight: boolean;
  /** Where the path stands, mapped by the matrix. */
  #x = 0;
  #y = 0;

  constructor({ matrix, isTight = false }: PathBoundsOptions) {
    this.#matrix = matrix ?? { a: 1, b: 0, c: 0, d: 1, tx: 0, ty: 0 };
    this.#isTight = isTight;
  }

  #mapX(x: number, y: number): number {
    return this.#matrix.a * x + this.#matrix.c * y + this.#matrix.tx;
  }

  #mapY(x: number, y: number): number {
    return this.#matrix.b * x + this.#matrix.d * y + this.#matrix.ty;
  }

  readonly #addX = (x: number) => this.bounds.add(x, this.#y);
  readonly #addY = (y: number) => this.bounds.add(this.#x, y);

  moveTo(x: number, y: number): void {
    this.lineTo(x, y);
  }

  lineTo(x: number, y: number): void {
    this.#x = this.#mapX(x, y);
    this.#y = this.#mapY(x, y);
    this.bounds.add(this.#x, this.#y);
  }

  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number): void {
    const [fromX, fromY] = [this.#x, this.#y];
    if (!this.#isTight) this.lineTo(cpx, cpy);
    this.lineTo(x, y);
    if (!this.#isTight) return;
    addQuadraticExtreme(fromX, this.#mapX(cpx, cpy), this.#x, this.#addX);
    addQuadraticExtreme(fromY, this.#mapY(cpx, cpy), this.#y, this.#addY);
  }

  bezierCurveTo(cp1x: number, cp1y: number, cp2x: number, cp2y: number, x: number, y: number): void {
    const [fromX, fromY] = [this.#x, this.#y];
    if (!this.#isTight) {
      this.lineTo(cp1x, cp1y);
      this.lineTo(cp2x, cp2y);
    }
    this.lineTo(x, y);
    if (!this.#isTight) return;
    addCubicExtremes(fromX, this.#mapX(cp1x, cp1y), this.#mapX(cp2x, cp2y), this.#x, this.#addX);
    addCubicExtremes(fromY, this.#mapY(cp1x, cp1y), this.#mapY(cp2x, cp2y), this.#y, this.#addY);
  }

  closePath({ startX, startY }: PathPosition): void {
    this.#x = this.#mapX(startX, startY);
    this.#y = this.#mapY(startX, startY);
  }
}

/** The box of the path whose commands `forEachCommand` visits. */
export function measureCommands(
  forEachCommand: (visit: CommandVisitor) => void,
  options: PathBoundsOptions = {},
): Bounds {
  const path = new BoxMeter(options);
  const walker = new PathCommandWalker({ path });
  forEachCommand(command => walker.nextCommand(command));
  return path.bounds;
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
