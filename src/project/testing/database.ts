import { run } from '@/pages/shell/databases';
import { SharedDatabase, type DatabaseOperation, type DatabaseSchema } from '@/platform/shared-database';

/** Tests have no shell page: its part runs beside them. */
SharedDatabase.prototype.run = function (this: SharedDatabase, operations: DatabaseOperation[]) {
  const { schema } = this as unknown as { schema: DatabaseSchema };
  return run({ id: '', name: this.name, schema, operations: structuredClone(operations) });
};
