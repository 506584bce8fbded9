/** How often each value of one member occurs in a list. */
export class CountBy<Item extends object> {
  readonly counts: Record<string, number> = {};
  readonly types = new Set<string>();

  constructor(items: readonly Item[], key: keyof Item) {
    for (const item of items) {
      const type = String(item[key]);
      this.types.add(type);
      this.counts[type] = (this.counts[type] ?? 0) + 1;
    }
  }

  isEmpty(): boolean {
    return this.types.size === 0;
  }

  getNum(types: string | readonly string[]): number {
    return [types].flat().reduce((sum, type) => sum + (this.counts[type] ?? 0), 0);
  }

  has(types: string | readonly string[]): boolean {
    return this.getNum(types) > 0;
  }

  /** True when everything in the list is of the given types. */
  only(types: string | readonly string[]): boolean {
    const allowed = [types].flat();
    return !this.isEmpty() && [...this.types].every(type => allowed.includes(type));
  }
}
