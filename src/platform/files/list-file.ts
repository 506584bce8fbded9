import { fileHelper } from '../bridge';
import { logger } from '../logger';

const MISSING = 'file is not exists.';

/** A list in a JSON file of the data folder. Before the first one was written, it may lie in page storage. */
export class ListFile<Item> {
  constructor(
    readonly name: string,
    private readonly storageKey: string,
  ) {}

  /** Rejects when the file is there but can't be read; `write` then keeps it beside the new one. */
  async read(): Promise<Item[]> {
    try {
      const content: unknown = await fileHelper.readProcessParam(this.name);
      if (Array.isArray(content)) return content as Item[];
      logger.warn(`=> ${this.name} is not array`, content);
      return [];
    } catch (error) {
      if (error === MISSING || (error as Error | undefined)?.message === MISSING) return this.readStored();
      throw error;
    }
  }

  readStored(): Item[] {
    const stored: unknown = JSON.parse(localStorage.getItem(this.storageKey) ?? '[]');
    return Array.isArray(stored) ? (stored as Item[]) : [];
  }

  async write(list: readonly Item[]): Promise<void> {
    await this.setDamagedAside();
    await fileHelper.writeProcessParam(JSON.stringify(list), this.name);
    // Only now is the old list no longer the only one.
    localStorage.removeItem(this.storageKey);
  }

  private async setDamagedAside(): Promise<void> {
    const path = `${fileHelper.appDataDir}/${this.name}`;
    if (!fileHelper.exists(path)) return;
    try {
      if (Array.isArray(await fileHelper.readProcessParam(this.name))) return;
    } catch {
      // What follows is for this.
    }
    await fileHelper.copy(path, path.replace(/(\.\w+)?$/, `.damaged-${Date.now()}$1`));
  }
}
