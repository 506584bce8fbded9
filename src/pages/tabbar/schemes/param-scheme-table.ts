import { openSharedDatabase, type IndexedDBWrapper } from '@/platform/shared-database';
import type { ParamScheme } from '@/protocol/param-scheme';

const STORE = 'paramScheme';
/** What the table knows of itself: it may be copied or lost apart from all else that is kept. */
const MARKS = 'marks';
const FILLED = 'filled';

/** The schemes on this computer. */
export class ParamSchemeTable {
  private database: Promise<IndexedDBWrapper> | undefined;

  private open(): Promise<IndexedDBWrapper> {
    this.database ??= openSharedDatabase('paramSchemeDB', {
      version: 1,
      stores: { [STORE]: { keyPath: 'id' }, [MARKS]: { keyPath: 'name' } },
    });
    // A failure may pass: the next operation tries again.
    this.database.catch(() => (this.database = undefined));
    return this.database;
  }

  /** Whether it has got the schemes of the file, be there none left by now. */
  async isFilled(): Promise<boolean> {
    return Boolean(await (await this.open()).getData(MARKS, FILLED));
  }

  async noteFilled(): Promise<void> {
    await (await this.open()).updateData(MARKS, { name: FILLED });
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
    await (await this.open()).updateData(STORE, ...schemes);
  }

  async batchRemoveSchemes(ids: string[]): Promise<void> {
    await (await this.open()).deleteData(STORE, ...ids);
  }
}
