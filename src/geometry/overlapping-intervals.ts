/** Disjoint sets of the numbers below `count`. */
export class UnionFind {
  private readonly parents: number[];
  private readonly ranks: number[];

  constructor(count: number) {
    this.parents = Array.from({ length: count }, (_, i) => i);
    this.ranks = new Array<number>(count).fill(0);
  }

  /** The number that stands for the whole set. */
  find(i: number): number {
    const { parents } = this;
    let root = i;
    while (parents[root] !== root) root = parents[root];
    while (parents[i] !== root) {
      const next = parents[i];
      parents[i] = root;
      i = next;
    }
    return root;
  }

  union(i: number, j: number): void {
    const first = this.find(i);
    const second = this.find(j);
    if (first === second) return;
    if (this.ranks[first] < this.ranks[second]) this.parents[first] = second;
    else {
      if (this.ranks[first] === this.ranks[second]) this.ranks[first]++;
      this.parents[second] = first;
    }
  }
}

export interface Interval<Id = string> {
  start: number;
  end: number;
  id: Id;
}

/** The ids of intervals that overlap or touch, directly or through others. Sorts the list by start. */
export function groupOverlappingIntervals<Id>(intervals: Interval<Id>[]): Id[][] {
  intervals.sort((one, other) => one.start - other.start);
  const sets = new UnionFind(intervals.length);
  // In start order an interval meets the ones before it exactly when it begins before the farthest of them ends.
  let farthest = 0;
  for (let i = 1; i < intervals.length; i++) {
    if (intervals[i].start <= intervals[farthest].end) sets.union(farthest, i);
    if (intervals[i].end > intervals[farthest].end) farthest = i;
  }
  const groups = new Map<number, Id[]>();
  intervals.forEach(({ id }, i) => {
    const root = sets.find(i);
    const group = groups.get(root);
    if (group) group.push(id);
    else groups.set(root, [id]);
  });
  return [...groups.values()].filter(group => group.length > 1);
}
