export interface SnapResult {
  /** Which of the given points coincide with which target, in the targets' order. */
  hits: { coordinate: number; target: number }[];
  /** The shortest way to a coincidence: 0 when there is one, the reach when none is near. */
  min: number;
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
    const values = this.#values;
    const found: { point: number; entry: number }[] = [];
    let min = reach;
    let best: { point: number; entry: number } | undefined;
    const isEarlier = (a: { point: number; entry: number }, b: { point: number; entry: number }) =>
      this.#targets[a.entry] - this.#targets[b.entry] ||
      a.point - b.point ||
      this.#places[a.entry] - this.#places[b.entry];
    const consider = (point: number, entry: number) => {
      const distance = values[entry] - points[point];
      const difference = Math.abs(distance) - Math.abs(min);
      if (difference > 0 || (difference === 0 && (!best || isEarlier({ point, entry }, best) >= 0))) return;
      min = distance;
      best = { point, entry };
    };
    points.forEach((value, point) => {
      let above = this.#find(value - accuracy);
      const below = above - 1;
      for (; above < values.length && values[above] - value < accuracy; above++)
        if (Math.abs(values[above] - value) < accuracy) found.push({ point, entry: above });
      if (above < values.length) consider(point, above);
      if (below >= 0) consider(point, this.#find(values[below]));
    });
    found.sort(isEarlier);
    const hits = found.map(({ point, entry }) => ({ coordinate: points[point], target: this.#targets[entry] }));
    return { hits, min: hits.length ? 0 : min };
  }
}
