/**
 * Pixels that nodes show: an image, a canvas or a bitmap of the page, which this module never looks into. Many nodes may
 * share one picture; whoever draws the scene keeps one texture for each.
 */
export class Picture {
  #listeners = new Set<() => void>();
  destroyed = false;

  constructor(
    public resource: unknown,
    public width: number,
    public height: number,
    /** Readies the pixels of a large one: a frame that had to decode them would hold up the page. */
    readonly decode?: (resource: unknown) => Promise<void>,
  ) {}

  /** Tells all who show it that the pixels have changed. */
  update(resource = this.resource, width = this.width, height = this.height): void {
    this.resource = resource;
    this.width = width;
    this.height = height;
    for (const listener of this.#listeners) listener();
  }

  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  destroy(): void {
    this.destroyed = true;
    for (const listener of this.#listeners) listener();
    this.#listeners.clear();
    this.resource = null;
  }
}
