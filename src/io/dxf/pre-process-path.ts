import { PathData } from '@/geometry/path-data';
import type { PathCommand } from '@/geometry/path-command';
import { joinEnds } from '@/geometry/join-ends';

interface Line {
  /** Of the first command, so that the drawing keeps its order. */
  order: number;
  style: string;
  commands: PathCommand[];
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

/** Joins lines of one style at every place where exactly two ends meet, and closes those that return to their start. */
const joinLines = (lines: readonly Line[], precision: number): Line[] =>
  joinEnds(
    lines.map(line => [...startOf(line), ...endOf(line)] as const),
    precision,
  ).map(({ lines: chain, isClosed }) => {
    const pieces = chain.map(({ at, isReversed }) => (isReversed ? reverse(lines[at].commands) : lines[at].commands));
    const commands = [...pieces[0]];
    // Straight lines reach for the next end. An arc whose ends are moved would become another one: half a circle of 10 mm
    // loses 0.3 mm when they come 0.01 mm closer.
    const leadTo = (place: number[]) => {
      const last = commands.at(-1)!;
      if (last.type === 'A') commands.push({ type: 'L', values: place });
      else commands.splice(-1, 1, { ...last, values: [...last.values.slice(0, -2), ...place] });
    };
    for (const [start, ...others] of pieces.slice(1)) {
      if (others[0].type === 'A' && String(endOf({ commands } as Line)) !== String(start.values)) leadTo(start.values);
      commands.push(...others);
    }
    if (isClosed) {
      if (commands.at(-1)!.type !== 'A') leadTo(commands[0].values.slice(-2));
      commands.push({ type: 'Z', values: [] });
    }
    const order = Math.min(...chain.map(({ at }) => lines[at].order));
    return { ...lines[chain[0].at], order, commands };
  });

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
