import { IndexedDBWrapper } from '@/platform/shared-database';
import type { MessageRecord } from '@/protocol/message-record';

const STORE = 'messages';
const MONTH = 30 * 24 * 3600;

export type StoredMessage = MessageRecord & { id: number };

/** The messages of the application's own views, which outlive a restart for thirty days. */
export class MessageDatabase {
  private readonly database: IndexedDBWrapper;

  constructor({ name }: { name: string }) {
    this.database = new IndexedDBWrapper(name, {
      version: 1,
      stores: { [STORE]: { keyPath: 'id', autoIncrement: true } },
    });
  }

  /** The end of what is too old, in Unix seconds. */
  getTimestamp(): number {
    return Math.floor(Date.now() / 1000) - MONTH;
  }

  async getMessages(): Promise<StoredMessage[]> {
    const start = this.getTimestamp();
    return (await this.database.getAllData<StoredMessage>(STORE)).filter(({ createdAt }) => createdAt > start);
  }

  /** Gives the key that the record got. */
  async add(record: MessageRecord): Promise<number> {
    const [key] = await this.database.run([{ do: 'add', store: STORE, record }]);
    return key as number;
  }

  /** Gives how many records were changed: one or none. */
  async update(key: number, fields: Partial<MessageRecord>): Promise<number> {
    const known = await this.database.getData<StoredMessage>(STORE, key);
    if (!known) return 0;
    await this.database.updateData(STORE, { ...known, ...fields });
    return 1;
  }

  async remove(key: number): Promise<void> {
    await this.database.deleteData(STORE, key);
  }

  async clear(): Promise<void> {
    await this.database.clear(STORE);
  }

  /** All of them, or none. */
  async batchUpdate(records: StoredMessage[]): Promise<void> {
    await this.database.updateData(STORE, ...records);
  }
}

let shared: MessageDatabase | undefined;

/** The one database of the page, whatever later calls name. */
export const getMessageDatabase = (options: { name: string }): MessageDatabase =>
  (shared ??= new MessageDatabase(options));
