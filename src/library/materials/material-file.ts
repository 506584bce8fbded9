import { fileHelper } from '@/platform/bridge';
import { ListFile } from '@/platform/files/list-file';
import { logger } from '@/platform/logger';
import type { Material } from '@/protocol/materials';
import { getDomain } from '@/platform/services/environment';
import { getJsonFromLocalStorage } from '@/platform/settings';

/** The user's own materials on this computer, for the selected environment of the services. */
class MaterialUtil {
  private opened?: ListFile<Material>;

  private get baseName(): string {
    return getDomain().LOCAL_MATERIALS;
  }

  /** The page keeps to the environment that it first asked for. */
  private get file(): ListFile<Material> {
    return (this.opened ??= new ListFile<Material>(`${this.baseName}.json`, this.baseName));
  }

  /** False when the disk hasn't taken them, and may do so later. */
  async writeMaterialData(list: Material[]): Promise<boolean> {
    if (!Array.isArray(list) || list.length === 0) {
      logger.error('=> writeMaterialData fail', 'list is not array');
      return true;
    }
    try {
      await this.file.write(list);
      return true;
    } catch (error) {
      logger.error('=> writeMaterialData fail', error);
      return false;
    }
  }

  /** A damaged file holds none. Nothing: it can't be read just now, since another program or a slow disk has it. */
  async readMaterialData(): Promise<Material[] | undefined> {
    try {
      const list = await this.file.read();
      logger.info('=> readMaterialData success');
      return list;
    } catch (error) {
      logger.error('=> readMaterialData fail', error);
      return error instanceof SyntaxError ? [] : undefined;
    }
  }

  async openMaterialFile(): Promise<void> {
    await fileHelper.openFileDirectory(this.file.name);
  }

  getLocalHiddenMaterials(): (string | number)[] {
    const hidden: unknown = getJsonFromLocalStorage(`${this.baseName}_hidden_ids`);
    return Array.isArray(hidden) ? (hidden as (string | number)[]) : [];
  }

  setLocalHiddenMaterials(ids: (string | number)[]): void {
    localStorage.setItem(`${this.baseName}_hidden_ids`, JSON.stringify(ids));
  }
}

export const materialUtil = new MaterialUtil();

export const writeLocalMaterial = (list: Material[]): Promise<boolean> => materialUtil.writeMaterialData(list);
