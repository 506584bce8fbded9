/** The last results of what takes long, by their keys. Failures are forgotten. */
export class RecentResults<Result> {
  readonly #results = new Map<string, Promise<Result>>();

  constructor(private readonly most: number) {}

  get(key: string, make: () => Promise<Result>): Promise<Result> {
    const result = this.#results.get(key) ?? make();
    // The one that was used last stands at the end.
    this.#results.delete(key);
    this.#results.set(key, result);
    if (this.#results.size > this.most) this.#results.delete(this.#results.keys().next().value!);
    result.catch(() => this.#results.delete(key));
    return result;
  }
}
