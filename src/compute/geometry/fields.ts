import { OutlineIndex, type Outline } from '@/geometry/outline-index';
import { signedPolygonArea } from '@/geometry/points-and-rects';
import { loadClipper, penOutlines, type Clipper } from './clipper';
import type { Contour } from './flatten-path';
import { GAP } from './meetings';
import { lineOf } from './stretches';

/** The sheet around everything. */
export const SHEET = 0;

/** What goes around a field, or around lines that hang together. */
interface Border extends Outline {
  field?: number;
  /** The lines that it was drawn along, by their place in the list of those that hang together. */
  drawing: number;
}

/** What a sheet falls into when it is cut along its lines. */
export class Fields {
  /** Of each field, a place in it. */
  private readonly places: [x: number, y: number][] = [];
  private readonly parts: boolean[] = [];
  private readonly around: (readonly Contour[])[] = [];

  private constructor(
    /** Of each field what goes around it; nothing goes around the sheet. */
    readonly list: readonly (Border | undefined)[],
    private readonly borders: OutlineIndex<Border>,
    readonly outlines: OutlineIndex<Contour>,
    private readonly drawingOf: ReadonlyMap<Contour, number>,
  ) {}

  /** Draws lines that hang together with one pen: whatever stays white is a field, however carelessly they were drawn. */
  static async of(drawings: readonly (readonly Contour[])[]): Promise<Fields> {
    const list: (Border | undefined)[] = [undefined];
    const lines: Border[] = [];
    const add = (drawing: number, points: number[]) => list.push({ points, drawing, field: list.length });
    let clipper: Clipper | undefined;
    for (const [drawing, own] of drawings.entries()) {
      if (own.length === 1) {
        if (own[0].closed) add(drawing, own[0].points);
        continue;
      }
      clipper ??= await loadClipper();
      const drawn = own.map(line => ({ points: lineOf(line), closed: false }));
      for (const { points } of penOutlines(clipper, drawn, GAP))
        if (signedPolygonArea(points) < 0) add(drawing, points);
        else lines.push({ points, drawing });
    }
    const borders = [...list.flatMap(border => border ?? []), ...lines];
    const outlines = drawings.flatMap(own => own.filter(({ closed }) => closed));
    const drawingOf = new Map(drawings.flatMap((own, drawing) => own.map(line => [line, drawing] as const)));
    return new Fields(list, new OutlineIndex(borders), new OutlineIndex(outlines), drawingOf);
  }

  /** None on a line. */
  at(x: number, y: number): number | undefined {
    const [border] = this.borders.around(x, y);
    const field = border ? border.field : SHEET;
    if (field !== undefined) this.places[field] ??= [x, y];
    return field;
  }

  /** What lies in a hole is a part again. Lines that go around something together are an outline, too. */
  isPart(field: number): boolean {
    if (field === SHEET) return false;
    return (this.parts[field] ??= this.countAround(field) % 2 === 1);
  }

  /** The innermost comes first. */
  outlinesAround(field: number): readonly Contour[] {
    if (field === SHEET) return [];
    return (this.around[field] ??= [...this.outlines.around(...this.places[field])]);
  }

  private countAround(field: number): number {
    const outlines = this.outlinesAround(field);
    const closed = new Set(outlines.map(outline => this.drawingOf.get(outline)));
    const frames = [...this.borders.around(...this.places[field])].filter(
      border => border.field === undefined && !closed.has(border.drawing),
    );
    return outlines.length + frames.length;
  }
}
