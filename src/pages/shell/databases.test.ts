import 'fake-indexeddb/auto';
import { expect, it } from 'vitest';
import type { DatabaseOperation, DatabaseSchema } from '@/protocol/shell-database';
import { run } from './databases';

const schema: DatabaseSchema = {
  version: 1,
  stores: { project: { keyPath: 'id', indexes: { byUser: { keyPath: 'user' } } } },
};
const ask = (name: string, operations: DatabaseOperation[], wanted = schema) =>
  run({ id: '1', name, schema: wanted, operations });

it('keeps all steps of a failed transaction out', async () => {
  await ask('one', [{ do: 'put', store: 'project', record: { id: 1 } }]);
  const failed = ask('one', [
    { do: 'put', store: 'project', record: { id: 2 } },
    { do: 'add', store: 'project', record: { id: 1 } },
  ]);
  await expect(failed).rejects.toThrow();
  const broken = ask('one', [
    { do: 'put', store: 'project', record: { id: 3 } },
    { do: 'put', store: 'project', record: { noKey: true } },
  ]);
  await expect(broken).rejects.toThrow();
  expect(await ask('one', [{ do: 'keys', store: 'project' }])).toEqual([[1]]);
});

it('finds records by an index', async () => {
  const record = { id: 7, user: 'ada' };
  await ask('two', [{ do: 'put', store: 'project', record }]);
  expect(await ask('two', [{ do: 'getAll', store: 'project', query: { index: 'byUser', key: 'ada' } }])).toEqual([
    [record],
  ]);
});

it('adds stores without losing records, and discards copies only when asked', async () => {
  await ask('three', [{ do: 'put', store: 'project', record: { id: 1 } }]);
  const wider = { ...schema, stores: { ...schema.stores, canvas: { keyPath: 'keyId' } } };
  expect(
    await ask(
      'three',
      [
        { do: 'count', store: 'canvas' },
        { do: 'count', store: 'project' },
      ],
      wider,
    ),
  ).toEqual([0, 1]);
  const next = { ...schema, version: 5 };
  expect(await ask('three', [{ do: 'count', store: 'project' }], next)).toEqual([1]);
  const discarding = { ...schema, version: 6, discardOnUpgrade: true };
  expect(await ask('three', [{ do: 'count', store: 'project' }], discarding)).toEqual([0]);
  expect(await ask('three', [{ do: 'count', store: 'project' }], schema)).toEqual([0]);
});

it('serves a database while another one is busy', async () => {
  const order: string[] = [];
  const put = (name: string, id: number) => ask(name, [{ do: 'put', store: 'project', record: { id } }]);
  const photos = Promise.all(Array.from({ length: 50 }, (_, id) => put('photos', id))).then(() => order.push('photos'));
  await put('work', 1).then(() => order.push('work'));
  await photos;
  expect(order).toEqual(['work', 'photos']);
});
