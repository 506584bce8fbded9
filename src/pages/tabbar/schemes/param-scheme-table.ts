import { openSharedDatabase, type SharedDatabase } from '@/platform/shared-database';
import type { ParamScheme } from '@/protocol/param-scheme';

const STORE = 'paramScheme';

/** The schemes on this computer. */
export class ParamSchemeTable {
  private database: Promise<SharedDatabase> | undefined;

  private open(): Promise<SharedDatabase> {
    this.database ??= openSharedDatabase('paramSchemeDB', { version: 1, stores: { [STORE]: { keyPath: 'id' } } });
    // A failure may pass: the next operation tries again.
    this.database.catch(() => (this.database = undefined));
    return this.database;
  }

  async getAllSchemes(): Promise<ParamScheme[]> {
    return (await this.open()).getAll<ParamScheme>(STORE);
  }

  async batchGetSchemes(ids: string[]): Promise<(ParamScheme | undefined)[]> {
    return (await this.open()).getMany<ParamScheme>(STORE, ids);
  }

  async getScheme(id: string): Promise<ParamScheme | undefined> {
    return (await this.open()).get<ParamScheme>(STORE, id);
  }

  /** Fails when one of the ids exists. */
  async batchAddSchemes(schemes: ParamScheme[]): Promise<void> {
    const createdAt = Date.now();
    await (await this.open()).add(STORE, ...schemes.map(scheme => ({ createdAt, ...scheme })));
  }

  async batchUpdateSchemes(schemes: ParamScheme[]): Promise<void> {
    const updateAt = Date.now();
    await (await this.open()).put(STORE, ...schemes.map(scheme => ({ ...scheme, updateAt })));
  }

  async batchRemoveSchemes(ids: string[]): Promise<void> {
    await (await this.open()).delete(STORE, ...ids);
  }
}
