import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Which package was unpacked last in this run: its whole path, and nothing else. */
export class TaskRecord {
  private readonly file: string;

  constructor(userData: string) {
    this.file = join(userData, 'update.task');
  }

  read(): Promise<string> {
    return readFile(this.file, 'utf8').catch(() => '');
  }

  write(source: string): Promise<void> {
    return writeFile(this.file, source);
  }

  clear(): Promise<void> {
    return rm(this.file, { force: true });
  }
}
