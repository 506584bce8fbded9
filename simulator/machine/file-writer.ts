import { createHash } from 'node:crypto';
import { closeSync, openSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import type { StoredFile } from '../../src/protocol/machine-commands';

export interface KeptFile extends StoredFile {
  path: string;
  lines: number;
}

let count = 0;

/** Takes a file in pieces, none of which stays in memory. */
export class FileWriter {
  size = 0;
  private readonly path: string;
  private readonly file: number;
  private readonly hash = createHash('md5');
  private lines = 1;

  constructor(
    folder: string,
    private readonly name: string,
  ) {
    this.path = join(folder, `file-${++count}`);
    this.file = openSync(this.path, 'w');
  }

  write(chunk: Uint8Array): void {
    for (let done = 0; done < chunk.length;) done += writeSync(this.file, chunk, done);
    this.hash.update(chunk);
    this.size += chunk.length;
    for (let at = chunk.indexOf(10); at !== -1; at = chunk.indexOf(10, at + 1)) this.lines++;
  }

  end(): KeptFile {
    closeSync(this.file);
    const { name, path, size, lines } = this;
    return { name, path, size, lines, md5: this.hash.digest('hex') };
  }
}
