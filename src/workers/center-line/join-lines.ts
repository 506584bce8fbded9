import type { Line } from './trace-lines';

/** Ends at least this far apart stay apart, in pixels. */
const REACH = 10;
/** Lines must go on nearly straight: π is straight. */
const STRAIGHTNESS = 0.6 * Math.PI;

/** An end of one of the lines: where it begins, or where it stops. */
interface LineEnd {
  line: number;
  isLast: boolean;
}

/** Joins lines whose ends nearly meet and that go on straight, such as the arms of a crossing. */
export function joinLines(given: Line[]): Line[] {
  const lines = given.slice();
  const ends = new LineEnds(lines);
  lines.forEach((_, index) => ends.add(index));
  for (let index = 0; index < lines.length - 1; index++) {
    const joint = straightestJoint(lines, ends.jointsOf(index));
    if (!joint) continue;
    const { line: later } = joint.other;
    lines[later] = join(lines, joint);
    lines[index] = [];
    ends.add(later);
  }
  return lines.filter(line => line.length > 0);
}

/** An end of a line, and that of a later one to which it could be joined. */
interface Joint {
  own: LineEnd;
  other: LineEnd;
}

/** Where the x of an end stands in its line. */
const indexOf = (line: Line, isLast: boolean) => (isLast ? line.length - 2 : 0);

const squareOf = (x: number, y: number) => Math.floor(y / REACH) * 65_536 + Math.floor(x / REACH);

/** The ends by squares of the reach: a noisy picture has a hundred thousand lines. */
class LineEnds {
  readonly #squares = new Map<number, LineEnd[]>();

  constructor(private readonly lines: readonly Line[]) {}

  add(index: number): void {
    const line = this.lines[index];
    for (const isLast of [false, true]) {
      const at = indexOf(line, isLast);
      const square = squareOf(line[at], line[at + 1]);
      const known = this.#squares.get(square);
      if (known) known.push({ line: index, isLast });
      else this.#squares.set(square, [{ line: index, isLast }]);
    }
  }

  /** Within reach, by the order of the lines, and then of their ends. */
  jointsOf(index: number): Joint[] {
    const line = this.lines[index];
    const joints: Joint[] = [];
    for (const isLast of [false, true]) {
      const own = { line: index, isLast };
      const at = indexOf(line, isLast);
      const [x, y] = [line[at], line[at + 1]];
      for (let dy = -REACH; dy <= REACH; dy += REACH)
        for (let dx = -REACH; dx <= REACH; dx += REACH)
          for (const other of this.#squares.get(squareOf(x + dx, y + dy)) ?? [])
            if (other.line > index && this.#isNear(other, x, y)) joints.push({ own, other });
    }
    return joints.sort(byOrder);
  }

  /** A line may have got another end since this one was noted. */
  #isNear({ line: index, isLast }: LineEnd, x: number, y: number): boolean {
    const line = this.lines[index];
    const at = indexOf(line, isLast);
    const distance = (line[at] - x) ** 2 + (line[at + 1] - y) ** 2;
    return distance > 0 && distance < REACH * REACH;
  }
}

const byOrder = (one: Joint, next: Joint): number =>
  one.other.line - next.other.line ||
  Number(one.own.isLast) - Number(next.own.isLast) ||
  Number(one.other.isLast) - Number(next.other.isLast);

function straightestJoint(lines: readonly Line[], joints: readonly Joint[]): Joint | undefined {
  let best: Joint | undefined;
  let straightest = STRAIGHTNESS;
  for (const joint of joints) {
    const straightness = straightnessOf(lines, joint);
    if (straightness > straightest) {
      straightest = straightness;
      best = joint;
    }
  }
  return best;
}

/** The angle between both lines where they would meet. A single point goes on in any direction. */
function straightnessOf(lines: readonly Line[], { own, other }: Joint): number {
  const [line, next] = [lines[own.line], lines[other.line]];
  if (line.length <= 2 || next.length <= 2) return Math.PI;
  const turn = Math.abs(inwardAngle(line, own.isLast) - inwardAngle(next, other.isLast));
  return turn > Math.PI ? 2 * Math.PI - turn : turn;
}

/** The direction in which a line leaves one of its ends. */
function inwardAngle(line: Line, isLast: boolean): number {
  const end = isLast ? line.length - 2 : 0;
  const inner = isLast ? Math.max(0, end - 4) : Math.min(4, line.length - 2);
  return Math.atan2(line[inner + 1] - line[end + 1], line[inner] - line[end]);
}

function join(lines: readonly Line[], { own, other }: Joint): Line {
  const [line, next] = [lines[own.line], lines[other.line]];
  if (own.isLast) return line.concat(other.isLast ? reversed(next) : next);
  return other.isLast ? next.concat(line) : reversed(line).concat(next);
}

function reversed(line: Line): Line {
  const result: Line = [];
  for (let i = line.length - 2; i >= 0; i -= 2) result.push(line[i], line[i + 1]);
  return result;
}
