import { join } from 'node:path';
import type { StorageChange } from '@/protocol/shell';
import { JsonStore } from './json-store';
import { paths } from './paths';

/** The entries that every view finds in its `localStorage`. */
export const createPageStorage = (folder = join(paths.userData, 'Local Storage')) => {
  const store = new JsonStore<string>(join(folder, 'storage.json'));
  return {
    snapshot: () => store.all(),
    apply({ key, value }: StorageChange) {
      if (key === null) store.clear();
      else if (value === null) store.delete(key);
      else store.set(key, value);
    },
    flush: () => store.flush(),
  };
};
