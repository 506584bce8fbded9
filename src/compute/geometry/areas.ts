import { ARC_TOLERANCE, DECIMALS, readPaths, type Clipper } from './clipper';
import type { Contour } from './flatten-path';

type Paths = ReturnType<Clipper['InflatePathsD']>;

/** Where a sharp corner is cut off, by how many times further it lies than the line. */
const SHARPEST = 100;

/** The library drops what goes back on itself. */
function untilItTurnsBack(line: number[]): number[][] {
  const pieces: number[][] = [line.slice(0, 2)];
  for (let at = 2; at < line.length; at += 2) {
    const [x, y] = [line[at], line[at + 1]];
    pieces.at(-1)!.push(x, y);
    if (at + 2 >= line.length) break;
    const [backX, backY] = [line[at - 2] - x, line[at - 1] - y];
    const [onX, onY] = [line[at + 2] - x, line[at + 3] - y];
    const size = Math.hypot(backX, backY) * Math.hypot(onX, onY);
    if (backX * onX + backY * onY > size * (1 - 1e-6)) pieces.push([x, y]);
  }
  return pieces;
}

/** Areas within outlines, which can be joined, divided and moved. They last until `free` is called. */
export class Areas {
  private readonly held: { delete(): void }[] = [];

  constructor(private readonly clipper: Clipper) {}

  private keep<T extends { delete(): void }>(made: T): T {
    this.held.push(made);
    return made;
  }

  /** One direction for all outlines and no loops, or they would turn inside out when they are moved. */
  of(contours: readonly Contour[], evenOdd = false): Paths {
    const { clipper } = this;
    const paths = this.keep(new clipper.PathsD());
    for (const { points } of contours) paths.push_back(this.keep(clipper.MakePathD(points)));
    const { EvenOdd, NonZero } = clipper.FillRule;
    return this.keep(clipper.UnionSelfD(paths, evenOdd ? EvenOdd : NonZero, DECIMALS));
  }

  /** Larger by this distance on all sides, or smaller. */
  move(area: Paths, distance: number, isSharp = false): Paths {
    const { JoinType, EndType } = this.clipper;
    const join = isSharp ? JoinType.Miter : JoinType.Round;
    return this.keep(
      this.clipper.InflatePathsD(area, distance, join, EndType.Polygon, SHARPEST, DECIMALS, ARC_TOLERANCE),
    );
  }

  join(area: Paths, other: Paths): Paths {
    return this.keep(this.clipper.UnionD(area, other, this.clipper.FillRule.NonZero, DECIMALS));
  }

  without(area: Paths, other: Paths): Paths {
    return this.keep(this.clipper.DifferenceD(area, other, this.clipper.FillRule.NonZero, DECIMALS));
  }

  within(area: Paths, other: Paths): Paths {
    return this.keep(this.clipper.IntersectD(area, other, this.clipper.FillRule.NonZero, DECIMALS));
  }

  /** What of a line lies further than this from the outlines of an area. */
  farFrom(area: Paths, line: number[], distance: number): Contour[] {
    const { clipper } = this;
    const { JoinType, EndType, ClipType, FillRule } = clipper;
    const near = this.keep(
      clipper.InflatePathsD(area, distance, JoinType.Round, EndType.Joined, 2, DECIMALS, ARC_TOLERANCE),
    );
    const [lines, closed, open] = [1, 2, 3].map(() => this.keep(new clipper.PathsD())) as [Paths, Paths, Paths];
    for (const piece of untilItTurnsBack(line)) lines.push_back(this.keep(clipper.MakePathD(piece)));
    const division = this.keep(new clipper.ClipperD(DECIMALS));
    division.AddOpenSubject(lines);
    division.AddClip(near);
    division.ExecutePath(ClipType.Difference, FillRule.NonZero, closed, open);
    return readPaths(open).map(({ points }) => ({ points, closed: false }));
  }

  sizeOf(area: Paths): number {
    return this.clipper.AreaPathsD(area);
  }

  outlines(area: Paths): Contour[] {
    return readPaths(area);
  }

  free(): void {
    this.held.splice(0).forEach(made => made.delete());
  }
}
