import { createHash } from 'node:crypto';
import { closeSync, openSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import type { StoredFile } from '../../src/protocol/machine-commands';

export interface KeptFile extends StoredFile {
  path: string;
  lines: number;
}

const NEWLINE = 10;
let count = 0;

/** Takes a file in pieces, none of which stays in memory. */
export class FileWriter {
  size = 0;
  private readonly path: string;
  private readonly file: number;
  private readonly hash = createHash('md5');
  private lines = 0;
  private isLineOpen = true;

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
    this.isLineOpen = chunk.at(-1) !== NEWLINE;
    for (let at = chunk.indexOf(NEWLINE); at !== -1; at = chunk.indexOf(NEWLINE, at + 1)) this.lines++;
  }

  end(): KeptFile {
    closeSync(this.file);
    const { name, path, size } = this;
    const lines = this.lines + Number(this.isLineOpen);
    return { name, path, size, lines, md5: this.hash.digest('hex') };
  }
}
