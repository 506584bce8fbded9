/** Disjoint sets of the numbers below `count`. */
export class UnionFind {
  /**
   * A number that is its own parent stands for its set.
   */
  private readonly parents: number[];
  /**
   * Upper bound for the height of the tree below a root; find flattens trees without lowering it.
   */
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
    // Hangs each number on the way directly under the root, which shortens later searches.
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
    // The lower tree goes under the higher one. Only equal ranks make a higher tree: 1 and 1 give
    // 2.
    if (this.ranks[first] < this.ranks[second]) this.parents[first] = second;
    else {
      if (this.ranks[first] === this.ranks[second]) this.ranks[first]++;
      this.parents[second] = first;
    }
  }

  /** The things with these numbers, set by set. */
  group<T>(things: readonly T[]): T[][] {
    // A Map keeps insertion order, so sets come in the order of their first members.
    const groups = new Map<number, T[]>();
    things.forEach((thing, i) => {
      const root = this.find(i);
      const group = groups.get(root);
      if (group) group.push(thing);
      else groups.set(root, [thing]);
    });
    return [...groups.values()];
  }
}
