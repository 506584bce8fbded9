import { readFileSync, renameSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from './files/replace-file';

const SAVE_DELAY = 50;
/** A disk that was full may have room by then. */
const NEXT_TRY = 10_000;

/** A small set of named values in a JSON file. A change is on the disk a moment later, whole or not at all. */
export class JsonStore<T = unknown> {
  private values: Map<string, T>;
  private timer: NodeJS.Timeout | undefined;
  private writing = Promise.resolve();

  constructor(private readonly file: string) {
    this.values = new Map(Object.entries(this.read()));
  }

  get<V extends T>(key: string): V | undefined {
    return this.values.get(key) as V | undefined;
  }

  set(key: string, value: T): void {
    this.values.set(key, value);
    this.saveSoon();
  }

  delete(key: string): void {
    this.values.delete(key);
    this.saveSoon();
  }

  clear(): void {
    this.values.clear();
    this.saveSoon();
  }

  all(): Record<string, T> {
    return Object.fromEntries(this.values);
  }

  /** Settles when the disk has all of it, or has refused it. */
  flush(): Promise<void> {
    if (this.timer) {
      clearTimeout(this.timer);
      this.timer = undefined;
      this.writing = this.writing.then(() => this.write());
    }
    return this.writing;
  }

  /** While a slow disk takes it, orders go to machines. */
  private async write(): Promise<void> {
    try {
      await mkdir(dirname(this.file), { recursive: true });
      await replaceFile(this.file, JSON.stringify(this.all()), 0o600);
    } catch (error) {
      console.error('=> store not written', this.file, error);
      this.timer ??= setTimeout(() => void this.flush(), NEXT_TRY).unref();
    }
  }

  private saveSoon() {
    this.timer ??= setTimeout(() => void this.flush(), SAVE_DELAY);
  }

  private read(): Record<string, T> {
    let text: string;
    try {
      text = readFileSync(this.file, 'utf8');
    } catch {
      return {};
    }
    try {
      const content: unknown = JSON.parse(text);
      if (typeof content === 'object' && content !== null && !Array.isArray(content))
        return content as Record<string, T>;
    } catch {
      // Kept beside, below.
    }
    try {
      renameSync(this.file, `${this.file}.damaged-${Date.now()}`);
    } catch (error) {
      // Whoever starts without a right to write there is told so.
      console.error('=> damaged store', this.file, error);
    }
    return {};
  }
}
