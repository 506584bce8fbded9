import type { FontRecordStore } from './font-environment';
import type { StoredFontRecords } from './font-records';

/** The database in which the list of fonts outlives the application. */
export const FONT_DATABASE = {
  name: 'fonts',
  schema: { version: 1, stores: { records: { keyPath: 'id' } }, discardOnUpgrade: true },
};

/** The part of a shared database that the store uses. */
interface Database {
  getData<T>(store: string, key: string): Promise<T | undefined>;
  updateData(store: string, ...records: unknown[]): Promise<void>;
}

const ID = 'list';

/** Keeps the records of the font files in a database that `open` opens as `FONT_DATABASE` says. */
export function createFontRecordStore(
  open: (name: string, schema: (typeof FONT_DATABASE)['schema']) => Promise<Database>,
): FontRecordStore {
  let database: Promise<Database> | undefined;
  const opened = () => (database ??= open(FONT_DATABASE.name, FONT_DATABASE.schema));
  return {
    load: async () => (await opened()).getData<StoredFontRecords>('records', ID),
    save: async records => (await opened()).updateData('records', { id: ID, ...records }),
  };
}
