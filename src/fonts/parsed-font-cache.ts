import type { FontFileFace } from './font-face';

/** Parsed fonts are large: all but the kept ones are forgotten some seconds after their loading. */
export class ParsedFontCache {
  #faces = new Map<string, FontFileFace>();
  #kept = new Set<string>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly period = 10_000) {}

  get(key: string): FontFileFace | undefined {
    return this.#faces.get(key);
  }

  set(key: string, face: FontFileFace): void {
    this.#faces.set(key, face);
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      for (const known of this.#faces.keys()) if (!this.#kept.has(known)) this.#faces.delete(known);
    }, this.period);
    // A test or script in Node needn't wait for it.
    (this.#timer as { unref?(): void }).unref?.();
  }

  setPersistent(key: string): void {
    if (key) this.#kept.add(key);
  }

  cancelPersistent(key: string): void {
    this.#kept.delete(key);
    const face = this.#faces.get(key);
    if (face) this.set(key, face);
  }
}
