import { readFileSync, renameSync } from 'node:fs';
import { mkdir, readFile, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { isMissing } from './files/exists';
import { replaceFile } from './files/replace-file';

const SAVE_DELAY = 50;
/** A disk that was full may have room by then. */
const NEXT_TRY = 10_000;

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? '';

/** Nothing where a file is damaged. */
function parse(text: string): object | undefined {
  try {
    const content: unknown = JSON.parse(text);
    return typeof content === 'object' && content !== null && !Array.isArray(content) ? content : undefined;
  } catch {
    return undefined;
  }
}

/** A small set of named values in a JSON file. A change is on the disk a moment later, whole or not at all. */
export class JsonStore<T = unknown> {
  private values: Map<string, T>;
  private timer: NodeJS.Timeout | undefined;
  private writing = Promise.resolve();
  /** Another program or a slow disk has the file: what it holds is still to come, and must not be written over. */
  private isUnread = false;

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
    this.isUnread = false;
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
      if (this.isUnread) await this.readLate();
      await mkdir(dirname(this.file), { recursive: true });
      await replaceFile(this.file, JSON.stringify(this.all()), { mode: 0o600 });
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
    } catch (error) {
      this.isUnread = !isMissing(error);
      if (this.isUnread) console.error('=> store not read', this.file, error);
      return {};
    }
    const content = parse(text);
    if (content) return content as Record<string, T>;
    try {
      renameSync(this.file, this.aside);
    } catch (error) {
      // Whoever starts without a right to write there is told so.
      console.error('=> damaged store', this.file, error);
    }
    return {};
  }

  /** What has been set meanwhile is newer. */
  private async readLate(): Promise<void> {
    try {
      const content = parse(await readFile(this.file, 'utf8'));
      if (content) this.values = new Map([...Object.entries(content as Record<string, T>), ...this.values]);
      else await rename(this.file, this.aside);
    } catch (error) {
      // Nobody will ever be let in.
      if (['EACCES', 'EPERM'].includes(codeOf(error))) await rename(this.file, this.aside);
      else if (!isMissing(error)) throw error;
    }
    this.isUnread = false;
  }

  private get aside(): string {
    return `${this.file}.damaged-${Date.now()}`;
  }
}
