import { homedir } from 'node:os';
import { dirname, parse, relative, resolve, sep } from 'node:path';
import { createPathRules } from '@/protocol/paths';

const rules = createPathRules(process.platform === 'win32');
let folder = '';

/** The host names its data folder once, at start. */
export const setDataFolder = (path: string): void => {
  folder = resolve(path);
};

export const dataFolder = (): string => {
  if (!folder) throw new Error('The data folder is not known yet.');
  return folder;
};

/** A path of the data folder; one that would leave it is refused. */
export const dataPath = (relativePath: string): string => rules.resolveBelow(dataFolder(), relativePath);

/** Whether a path is the folder or lies below it; both are absolute. */
export const holds = (outer: string, inner: string) => {
  const way = relative(outer, inner);
  return way === '' || !(way === '..' || way.startsWith(`..${sep}`) || parse(way).root);
};

/** Deletions never take a whole drive, the user's folder or the data folder along. */
export const deletable = (path: string): string => {
  const target = resolve(path);
  const kept = [homedir(), ...(folder ? [folder] : [])];
  if (!path || target === dirname(target) || kept.some(one => holds(target, one))) {
    throw new Error(`"${path}" can't be deleted as a whole.`);
  }
  return target;
};
