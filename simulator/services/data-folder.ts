/*
 * Keeps the services' data on disk: named JSON files in the folder itself, and stored objects with
 * their content type in a folder below it. All writing goes through one method that swaps a
 * finished file into place.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** What the services know, so that it outlives them. */
export class DataFolder {
  constructor(readonly folder: string) {
    mkdirSync(path.join(folder, 'objects'), { recursive: true });
  }

  read<Data>(name: string, fallback: Data): Data {
    const file = path.join(this.folder, `${name}.json`);
    return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Data) : fallback;
  }

  write(name: string, data: unknown): void {
    this.replace(path.join(this.folder, `${name}.json`), JSON.stringify(data));
  }

  /** Stored objects have names of any length and kind. */
  readObject(name: string): { bytes: Buffer; type: string } | undefined {
    const file = this.objectFile(name);
    return existsSync(`${file}.type`)
      ? { bytes: readFileSync(file), type: readFileSync(`${file}.type`, 'utf8') }
      : undefined;
  }

  writeObject(name: string, bytes: Uint8Array, type: string): void {
    // The type is written last, and reading looks for it first, so a new object isn't found before
    // its bytes are there.
    const file = this.objectFile(name);
    this.replace(file, bytes);
    this.replace(`${file}.type`, type);
  }

  private objectFile(name: string): string {
    // A hash gives each name a file name of fixed length without slashes.
    return path.join(this.folder, 'objects', createHash('sha256').update(name).digest('hex'));
  }

  private replace(file: string, content: string | Uint8Array): void {
    // Writing goes to a neighbouring file first, so an interruption leaves the old content whole.
    writeFileSync(`${file}.new`, content);
    renameSync(`${file}.new`, file);
  }
}
