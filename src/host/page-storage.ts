import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import type { StorageChange } from '@/protocol/shell';
import { JsonStore } from './json-store';
import { paths } from './paths';

const storageFolder = join(paths.userData, 'Local Storage');

/** Says in the log why settings may not last. */
export const checkPageStorage = async (folder = storageFolder): Promise<void> => {
  const problems: [number, string][] = [
    [constants.F_OK, 'Local Storage not exist:'],
    [constants.R_OK, 'Local Storage not read:'],
    [constants.W_OK, 'Local Storage not write:'],
  ];
  console.log('===> localStoragePath', folder);
  for (const [mode, problem] of problems) {
    const error = await access(folder, mode).catch((reason: unknown) => reason);
    if (error) return console.warn(problem, error);
  }
  console.log('Local Storage is exit and can read and write');
};

/** The entries that every view finds in its `localStorage`. */
export const createPageStorage = (folder = storageFolder) => {
  const store = new JsonStore<string>(join(folder, 'storage.json'));
  const { SettingEnableShowFill, SettingShownFill } = SETTING_CACHE_KEYS;
  const shownFill = store.get(SettingEnableShowFill) ?? 'true';
  if (store.get(SettingShownFill) !== shownFill) store.set(SettingShownFill, shownFill);
  /** How many changes there have been, and with which of them each key was changed last. */
  let version = 0;
  const changedAt = new Map<string, number>();
  return {
    version: () => version,
    snapshot: () => store.all(),
    /** A page that loads hears of no changes until it is connected. */
    changesSince: (known: number): StorageChange[] =>
      [...changedAt].flatMap(([key, at]) => (at > known ? { key, value: store.get(key) ?? null } : [])),
    apply({ key, value }: StorageChange) {
      version++;
      for (const changed of key === null ? Object.keys(store.all()) : [key]) changedAt.set(changed, version);
      if (key === null) store.clear();
      else if (value === null) store.delete(key);
      else store.set(key, value);
    },
    flush: () => store.flush(),
  };
};
