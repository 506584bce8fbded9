import { drawLeadLine, likelyPlaces, newId, type LeadLine, type Ring } from './lead-line';
import type { Obstacles } from './obstacles';

interface Wanted {
  length: number;
  /** Of the parts that are cut out, beside them; else in them. */
  isOutside: boolean;
}

/** Lines to the outlines of elements that get new ones, each where it cuts into nothing. */
export class NewLines {
  /** For which there was no free place. They lie where they would be best. */
  readonly failed: LeadLine[] = [];
  /** An outline has got none, since it has edges in common with neighbours wherever a line could lead to it. */
  isAnySurrounded = false;

  constructor(
    private readonly obstacles: Obstacles,
    private readonly wanted: Wanted,
  ) {}

  /** The outlines of one element. */
  leadTo(rings: readonly Ring[]): LeadLine[] {
    return rings.flatMap((_, index) => this.#leadToOne(rings, index) ?? []);
  }

  #leadToOne(rings: readonly Ring[], index: number): LeadLine | undefined {
    const { obstacles } = this;
    const ring = rings[index];
    const wanted = { ring: index, length: this.wanted.length, isInside: this.#isInside(ring, rings) };
    const place = obstacles.findPlace(ring, wanted);
    if (!place && likelyPlaces(ring).every(at => obstacles.isInNeighbour(ring, { ...wanted, at }))) {
      this.isAnySurrounded = true;
      return undefined;
    }
    const line = { id: newId(), ...(place ?? { ...wanted, at: likelyPlaces(ring)[0] ?? 0 }) };
    if (!place) this.failed.push(line);
    obstacles.add(line.id, drawLeadLine(ring, line));
    return line;
  }

  #isInside(ring: Ring, ofElement: readonly Ring[]): boolean {
    const { isOutside } = this.wanted;
    // Whoever wants lines outside of a part wants none in it, and its holes may be elements of their own.
    const around = this.obstacles.around(ring).filter(other => isOutside || ofElement.includes(other));
    // What is cut away lies on the other side of a hole.
    const isHole = around.length % 2 === 1;
    return isOutside === isHole;
  }
}
