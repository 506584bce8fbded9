import { run } from '@/pages/shell/databases';
import { IndexedDBWrapper, type DatabaseOperation, type DatabaseSchema } from '@/platform/shared-database';

/** Tests have no shell page: its part runs beside them. */
IndexedDBWrapper.prototype.run = function (this: IndexedDBWrapper, operations: DatabaseOperation[]) {
  const { schema } = this as unknown as { schema: DatabaseSchema };
  return run({ id: '', name: this.name, schema, operations: structuredClone(operations) });
};
