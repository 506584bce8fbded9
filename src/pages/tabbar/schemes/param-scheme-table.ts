import { openSharedDatabase, type IndexedDBWrapper } from '@/platform/shared-database';
import type { ParamScheme } from '@/protocol/param-scheme';

const STORE = 'paramScheme';

/** The schemes on this computer. */
export class ParamSchemeTable {
  private database: Promise<IndexedDBWrapper> | undefined;

  private open(): Promise<IndexedDBWrapper> {
    this.database ??= openSharedDatabase('paramSchemeDB', { version: 1, stores: { [STORE]: { keyPath: 'id' } } });
    // A failure may pass: the next operation tries again.
    this.database.catch(() => (this.database = undefined));
    return this.database;
  }

  async getAllSchemes(): Promise<ParamScheme[]> {
    return (await this.open()).getAllData<ParamScheme>(STORE);
  }

  async batchGetSchemes(ids: string[]): Promise<(ParamScheme | undefined)[]> {
    return (await this.open()).getMultipleData<ParamScheme>(STORE, ids);
  }

  async getScheme(id: string): Promise<ParamScheme | undefined> {
    return (await this.open()).getData<ParamScheme>(STORE, id);
  }

  /** Fails when one of the ids exists. */
  async batchAddSchemes(schemes: ParamScheme[]): Promise<void> {
    const createdAt = Date.now();
    await (await this.open()).addData(STORE, ...schemes.map(scheme => ({ createdAt, ...scheme })));
  }

  async batchUpdateSchemes(schemes: ParamScheme[]): Promise<void> {
    const updateAt = Date.now();
    await (await this.open()).updateData(STORE, ...schemes.map(scheme => ({ ...scheme, updateAt })));
  }

  async batchRemoveSchemes(ids: string[]): Promise<void> {
    await (await this.open()).deleteData(STORE, ...ids);
  }
}
