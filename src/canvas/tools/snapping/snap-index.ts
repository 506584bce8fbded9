export interface SnapResult {
  /** Which of the given points coincide with which target, in the targets' order. */
  hits: { coordinate: number; target: number }[];
  /** The shortest way to a coincidence: 0 when there is one, the reach when none is near. */
  min: number;
}

/** One of the points that move, and one of the targets', by their places in the lists. */
interface Pair {
  point: number;
  entry: number;
}

/** The points of many targets on one axis, sorted, so that a drag among thousands of them stays quick. */
export class SnapIndex {
  readonly #values: Float64Array;
  /** By value: the target, and which of its points it is. */
  readonly #targets: Int32Array;
  readonly #places: Int32Array;

  constructor(targets: readonly (readonly number[])[]) {
    const entries = targets.flatMap((points, target) => points.map((value, place) => ({ value, target, place })));
    // Where values are equal, the first target comes first.
    entries.sort((a, b) => a.value - b.value || a.target - b.target || a.place - b.place);
    this.#values = Float64Array.from(entries, ({ value }) => value);
    this.#targets = Int32Array.from(entries, ({ target }) => target);
    this.#places = Int32Array.from(entries, ({ place }) => place);
  }

  /** The first value that isn't below the given one. */
  #find(value: number): number {
    let low = 0;
    let high = this.#values.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.#values[middle] < value) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  /** Of two equally short ways, the one to the earlier target is taken. */
  compare(points: readonly number[], reach: number, accuracy: number): SnapResult {
    const found: Pair[] = [];
    let min = reach;
    let best: Pair | undefined;
    const consider = (pair: Pair) => {
      const distance = this.#values[pair.entry] - points[pair.point];
      const difference = Math.abs(distance) - Math.abs(min);
      const isBetter = difference < 0 || (difference === 0 && !!best && this.#byOrder(pair, best) < 0);
      if (!isBetter) return;
      min = distance;
      best = pair;
    };
    points.forEach((value, point) => {
      let entry = this.#find(value - accuracy);
      const below = entry - 1;
      for (; entry < this.#values.length && this.#values[entry] - value < accuracy; entry++)
        if (Math.abs(this.#values[entry] - value) < accuracy) found.push({ point, entry });
      if (entry < this.#values.length) consider({ point, entry });
      if (below >= 0) consider({ point, entry: this.#find(this.#values[below]) });
    });
    found.sort((one, other) => this.#byOrder(one, other));
    const hits = found.map(({ point, entry }) => ({ coordinate: points[point], target: this.#targets[entry] }));
    return { hits, min: hits.length ? 0 : min };
  }

  #byOrder(one: Pair, other: Pair): number {
    return (
      this.#targets[one.entry] - this.#targets[other.entry] ||
      one.point - other.point ||
      this.#places[one.entry] - this.#places[other.entry]
    );
  }
}
