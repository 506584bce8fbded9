import type { Line } from './trace-lines';

/** Ends at least this far apart stay apart, in pixels. */
const REACH = 10;
/** Lines must go on nearly straight: π is straight. */
const STRAIGHTNESS = 0.6 * Math.PI;

/** The direction in which a line leaves one of its ends. */
function inwardAngle(line: Line, atEnd: boolean): number {
  const end = atEnd ? line.length - 2 : 0;
  const inner = atEnd ? Math.max(0, end - 4) : Math.min(4, line.length - 2);
  return Math.atan2(line[inner + 1] - line[end + 1], line[inner] - line[end]);
}

function reversed(line: Line): Line {
  const result: Line = [];
  for (let i = line.length - 2; i >= 0; i -= 2) result.push(line[i], line[i + 1]);
  return result;
}

/** By joint: 0 both starts, 1 the first's start with the other's end, 2 the first's end with the other's start, 3 both ends. */
function join(one: Line, other: Line, joint: number): Line {
  if (joint === 0) return reversed(one).concat(other);
  if (joint === 1) return other.concat(one);
  return one.concat(joint === 2 ? other : reversed(other));
}

/** Joins lines whose ends nearly meet and that go on straight, such as the arms of a crossing. */
export function joinLines(given: Line[]): Line[] {
  const lines = given.slice();
  // The ends by squares of the reach, as 2 · line + 1 for its last point: a noisy picture has a hundred thousand lines.
  const squares = new Map<number, number[]>();
  const squareOf = (x: number, y: number) => Math.floor(y / REACH) * 65_536 + Math.floor(x / REACH);
  const note = (index: number) => {
    const line = lines[index];
    for (const end of [0, 1]) {
      const at = end ? line.length - 2 : 0;
      const square = squareOf(line[at], line[at + 1]);
      const known = squares.get(square);
      if (known) known.push(index * 2 + end);
      else squares.set(square, [index * 2 + end]);
    }
  };
  lines.forEach((_, index) => note(index));

  /** The joints within reach, as 4 · other line + joint, in order. */
  const jointsOf = (i: number): number[] => {
    const line = lines[i];
    const joints: number[] = [];
    for (const end of [0, 1]) {
      const x = line[end ? line.length - 2 : 0];
      const y = line[end ? line.length - 1 : 1];
      for (let dy = -REACH; dy <= REACH; dy += REACH)
        for (let dx = -REACH; dx <= REACH; dx += REACH)
          for (const noted of squares.get(squareOf(x + dx, y + dy)) ?? []) {
            const index = noted >> 1;
            if (index <= i) continue;
            const other = lines[index];
            const at = noted & 1 ? other.length - 2 : 0;
            const distance = (other[at] - x) ** 2 + (other[at + 1] - y) ** 2;
            if (distance > 0 && distance < REACH * REACH) joints.push(index * 4 + end * 2 + (noted & 1));
          }
    }
    return joints.sort((one, other) => one - other);
  };

  for (let i = 0; i < lines.length - 1; i++) {
    const line = lines[i];
    let best = 0;
    let chosen = -1;
    for (const joint of jointsOf(i)) {
      const other = lines[joint >> 2];
      let score = Math.PI;
      if (line.length > 2 && other.length > 2) {
        const turn = Math.abs(inwardAngle(line, (joint & 2) > 0) - inwardAngle(other, (joint & 1) > 0));
        score = turn > Math.PI ? 2 * Math.PI - turn : turn;
      }
      if (score > STRAIGHTNESS && score > best) {
        best = score;
        chosen = joint;
      }
    }
    if (chosen < 0) continue;
    const slot = chosen >> 2;
    lines[slot] = join(line, lines[slot], chosen & 3);
    lines[i] = [];
    note(slot);
  }
  return lines.filter(line => line.length > 0);
}
