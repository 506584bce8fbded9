import { PathData } from '@/geometry/path-data';
import type { PathCommand } from '@/geometry/path-command';

interface Line {
  /** Of the first command, so that the drawing keeps its order. */
  order: number;
  style: string;
  commands: PathCommand[];
}

/** One end of a line. */
interface End {
  line: Line;
  isStart: boolean;
  x: number;
  y: number;
}

const PATH = /<path style="([^"]*)" d="([^"]*)"\/>/g;

const endOf = ({ commands }: Line) => commands.at(-1)!.values.slice(-2) as [number, number];
const startOf = ({ commands }: Line) => commands[0].values.slice(-2) as [number, number];

/** The same line, drawn from its other end. */
function reverse(commands: readonly PathCommand[]): PathCommand[] {
  const result: PathCommand[] = [{ type: 'M', values: commands.at(-1)!.values.slice(-2) }];
  for (let i = commands.length - 1; i > 0; i--) {
    const { type, values } = commands[i];
    const to = commands[i - 1].values.slice(-2);
    if (type === 'A') {
      const [rx, ry, rotation, large, sweep] = values as [number, number, number, number, number];
      result.push({ type, values: [rx, ry, rotation, large, sweep ? 0 : 1, ...to] });
    } else if (type === 'C') result.push({ type, values: [values[2], values[3], values[0], values[1], ...to] });
    else if (type === 'Q') result.push({ type, values: [values[0], values[1], ...to] });
    else result.push({ type, values: to });
  }
  return result;
}

/** Finds the ends that lie within a distance of a place, by the squares of a grid. */
class EndIndex {
  readonly #cells = new Map<string, End[]>();

  constructor(readonly distance: number) {}

  #cell(x: number, y: number): [number, number] {
    return [Math.floor(x / this.distance), Math.floor(y / this.distance)];
  }

  add(end: End): void {
    const key = this.#cell(end.x, end.y).join();
    const cell = this.#cells.get(key);
    if (cell) cell.push(end);
    else this.#cells.set(key, [end]);
  }

  near({ x, y }: End): End[] {
    const [column, row] = this.#cell(x, y);
    const found: End[] = [];
    // Far out, numbers are so coarse that one more is the same.
    for (const i of new Set([column - 1, column, column + 1]))
      for (const j of new Set([row - 1, row, row + 1]))
        for (const end of this.#cells.get(`${i},${j}`) ?? [])
          if (Math.hypot(end.x - x, end.y - y) <= this.distance) found.push(end);
    return found;
  }
}

/** Joins lines of one style at every place where exactly two ends meet, and closes those that return to their start. */
function joinLines(lines: readonly Line[], precision: number): Line[] {
  const index = new EndIndex(precision);
  const ends = lines.map(line => {
    const [[sx, sy], [ex, ey]] = [startOf(line), endOf(line)];
    const both: [End, End] = [
      { line, isStart: true, x: sx, y: sy },
      { line, isStart: false, x: ex, y: ey },
    ];
    both.forEach(end => index.add(end));
    return both;
  });
  const endsOf = new Map(lines.map((line, i) => [line, ends[i]]));
  const partner = (end: End): End | undefined => {
    const met = index.near(end);
    return met.length === 2 ? met.find(other => other !== end) : undefined;
  };

  const used = new Set<Line>();
  const result: Line[] = [];
  /** Follows the lines from one end; answers the pieces in the order in which they are met. */
  const follow = (from: End): { pieces: PathCommand[][]; isClosed: boolean; order: number } => {
    const pieces: PathCommand[][] = [];
    let order = Infinity;
    let end = from;
    for (;;) {
      const next = partner(end);
      if (!next) return { pieces, isClosed: false, order };
      if (used.has(next.line)) return { pieces, isClosed: next.line === from.line && next !== from, order };
      used.add(next.line);
      order = Math.min(order, next.line.order);
      pieces.push(next.isStart ? next.line.commands : reverse(next.line.commands));
      end = endsOf.get(next.line)![next.isStart ? 1 : 0];
    }
  };

  for (const line of lines) {
    if (used.has(line)) continue;
    used.add(line);
    const [start, end] = endsOf.get(line)!;
    const forth = follow(end);
    const back = forth.isClosed ? { pieces: [], order: Infinity } : follow(start);
    const pieces = [...back.pieces.reverse().map(reverse), line.commands, ...forth.pieces];
    const commands = pieces.flatMap((piece, i) => (i ? piece.slice(1) : piece));
    const isClosed = forth.isClosed || (pieces.length === 1 && partner(start) === end && commands.length > 2);
    if (isClosed) {
      const last = commands.at(-1)!;
      const values = [...last.values.slice(0, -2), ...commands[0].values.slice(-2)];
      commands.splice(-1, 1, { ...last, values }, { type: 'Z', values: [] });
    }
    result.push({ ...line, order: Math.min(line.order, forth.order, back.order), commands });
  }
  return result;
}

/** Prepares converted drawings for cutting: what was drawn as single lines becomes one shape. */
export class PreProcessPath {
  /** SVG text in and out. Lines whose ends lie within the precision, in millimetres, are one; 0 changes nothing. */
  process_path(svg: string, precision: number): string {
    if (!(precision > 0)) return svg;
    const byStyle = new Map<string, Line[]>();
    const kept: { order: number; text: string }[] = [];
    let order = 0;
    for (const [text, style = '', d = ''] of svg.matchAll(PATH)) {
      const { commands } = new PathData({ unArc: false }).addString(d);
      const isLine =
        style.includes('fill:none') &&
        commands.length > 1 &&
        commands.every(({ type }, i) => (type === 'M') === !i && type !== 'Z');
      if (!isLine) kept.push({ order: order++, text });
      else {
        const lines = byStyle.get(style) ?? [];
        byStyle.set(style, lines);
        lines.push({ order: order++, style, commands });
      }
    }
    for (const lines of byStyle.values())
      for (const line of joinLines(lines, precision)) {
        const path = new PathData({ unArc: false });
        for (const command of line.commands) path.addCommand(command);
        kept.push({ order: line.order, text: `<path style="${line.style}" d="${path}"/>` });
      }
    if (!kept.length) return svg;
    const all = kept.sort((one, other) => one.order - other.order).map(({ text }) => text);
    const start = svg.search(PATH);
    const end = svg.lastIndexOf('/>') + 2;
    return svg.slice(0, start) + all.join('\n') + svg.slice(end);
  }
}
