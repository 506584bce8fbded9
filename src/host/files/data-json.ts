import { mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { dataPath } from './data-paths';
import { replaceFileSync } from './replace-file';

/** A small record of ours below the data folder; empty when there is none that can be read. */
export const readJSON = <Value extends object>(path: string): Value => {
  try {
    return JSON.parse(readFileSync(dataPath(path), 'utf8')) as Value;
  } catch {
    return {} as Value;
  }
};

export const writeJSON = (path: string, value: object): void => {
  const place = dataPath(path);
  mkdirSync(dirname(place), { recursive: true });
  replaceFileSync(place, JSON.stringify(value));
};
