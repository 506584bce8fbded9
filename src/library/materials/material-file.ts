import { fileHelper } from '@/platform/bridge';
import { ListFile } from '@/platform/files/list-file';
import { logger } from '@/platform/logger';
import type { Material } from '@/protocol/materials';
import { getDomain } from '@/platform/services/environment';
import { getJsonFromLocalStorage } from '@/platform/settings';

type Id = string | number;

let opened: ListFile<Material> | undefined;
/** Each environment of the services has its own. The page keeps to the one that it first asked for. */
function findFile(): ListFile<Material> {
  const name = getDomain().LOCAL_MATERIALS;
  return (opened ??= new ListFile<Material>(`${name}.json`, name));
}
const hiddenKey = () => `${getDomain().LOCAL_MATERIALS}_hidden_ids`;

/** The user's own materials on this computer. */
export const materialUtil = {
  /** False when the disk hasn't taken them, and may do so later. */
  async writeMaterialData(list: Material[]): Promise<boolean> {
    // There are always the built-in ones: without any, something has gone wrong.
    if (list.length === 0) return true;
    try {
      await findFile().write(list);
      return true;
    } catch (error) {
      logger.error('=> materials not written', error);
      return false;
    }
  },

  /** A damaged file holds none. Nothing: it can't be read just now, since another program or a slow disk has it. */
  async readMaterialData(): Promise<Material[] | undefined> {
    try {
      return await findFile().read();
    } catch (error) {
      logger.error('=> materials not read', error);
      return error instanceof SyntaxError ? [] : undefined;
    }
  },

  async openMaterialFile(): Promise<void> {
    await fileHelper.openFileDirectory(findFile().name);
  },

  getLocalHiddenMaterials(): Id[] {
    const hidden: unknown = getJsonFromLocalStorage(hiddenKey());
    return Array.isArray(hidden) ? (hidden as Id[]) : [];
  },

  setLocalHiddenMaterials(ids: Id[]): void {
    localStorage.setItem(hiddenKey(), JSON.stringify(ids));
  },
};
