import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, vi } from 'vitest';
import { setDataFolder } from '../data-paths';

let folder = '';

/** Gives each test a folder of its own, with that of the application's data in it, and keeps the console quiet. */
export const useTestFolder = (): void => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'loomwork-files-'));
    setDataFolder(join(folder, 'kvx'));
  });
};

/** A place in that folder; with a content, the file is there. */
export const file = (name = '', content?: string): string => {
  const path = join(folder, name);
  if (content !== undefined) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
  }
  return path;
};

export const text = (path: string): string => readFileSync(path, 'utf8');
