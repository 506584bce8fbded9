import { ARC_TOLERANCE, DECIMALS, readPaths, type Clipper } from './clipper';
import type { Contour } from './flatten-path';

type Paths = ReturnType<Clipper['InflatePathsD']>;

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
  move(area: Paths, distance: number): Paths {
    const { JoinType, EndType } = this.clipper;
    return this.keep(
      this.clipper.InflatePathsD(area, distance, JoinType.Round, EndType.Polygon, 2, DECIMALS, ARC_TOLERANCE),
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

  outlines(area: Paths): Contour[] {
    return readPaths(area);
  }

  free(): void {
    this.held.splice(0).forEach(made => made.delete());
  }
}
