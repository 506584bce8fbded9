// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, it } from 'vitest';
import { files, host } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { useProcessingParamStore } from '@/project/stores/processing-param-store';
import { useParamSchemeStore } from './param-scheme-store';
import type { ParamScheme } from '@/protocol/param-scheme';

/**
 * The file from which migrateFileData takes its schemes.
 */
const FILE = '/data/process_param.json';
const scheme = (id: string, more: Partial<ParamScheme> = {}): ParamScheme => ({
  id,
  name: `Scheme ${id}`,
  processingType: 'VECTOR_CUTTING',
  data: { power: 50 },
  associationDevice: ['Marlo'],
  ...more,
});
/**
 * The ids are made of type and index, such as RELIEF0, so they don't collide with the short ids of
 * other schemes here.
 */
const many = (count: number, processingType: string) =>
  Array.from({ length: count }, (_, index) => scheme(`${processingType}${index}`, { processingType }));

let store: ReturnType<typeof useParamSchemeStore>;
const ids = () => store.localParamSchemeList.map(({ id }) => id);

// The table outlives the Pinia of a test, so it is emptied through the store. The list has to be
// loaded first, because ids() reads it, and the files are cleared last, because a deletion writes
// one. beforeWrite is reset since a test makes it throw.
beforeEach(async () => {
  setActivePinia(createPinia());
  store = useParamSchemeStore();
  await store.getLocalParamScheme();
  await store.deleteLocalParamScheme(ids());
  files.clear();
  localStorage.clear();
  host.beforeWrite = () => undefined;
});

// A type has room for 100. After 99, only x of the next three fits; z is then refused as new,
// while x, which is already there, can still be replaced. RELIEF has its own count.
it('takes as many schemes of a type as there is room for, and still replaces', async () => {
  expect(await store.importLocalParamScheme(many(99, 'VECTOR_CUTTING'))).toEqual({ taken: 99, leftOut: 0 });
  const three = [scheme('x'), scheme('y'), scheme('z')];
  expect(await store.importLocalParamScheme(three)).toEqual({ taken: 1, leftOut: 2 });
  expect(ids()).toHaveLength(100);
  expect(await store.importLocalParamScheme([scheme('z')])).toEqual({ taken: 0, leftOut: 1 });
  expect(await store.importLocalParamScheme([scheme('x', { name: 'New' })])).toEqual({ taken: 1, leftOut: 0 });
  expect(await store.importLocalParamScheme(many(1, 'RELIEF'))).toEqual({ taken: 1, leftOut: 0 });
});

// One flawed scheme is left out without stopping the import of the sound one beside it.
it.each([
  ['a number as its name', { name: 7 }],
  ['no settings', { data: null }],
  ['text as power', { data: { power: 'strong' } }],
  ['nothing as speed', { data: { speed: '' } }],
])('leaves out a scheme with %s', async (_, flaw) => {
  await store.importLocalParamScheme([scheme('sound'), scheme('flawed', flaw as never)]);
  expect(ids()).toEqual(['sound']);
});

// The import has the id cloud, but its associationId a decides which scheme it replaces. It brings
// no date, so the first one stays.
it('keeps the date of a scheme that is imported again, also under the id of its cloud copy', async () => {
  await store.importLocalParamScheme([scheme('a')]);
  const { createdAt } = store.localParamSchemeList[0];
  expect(createdAt).toBeGreaterThan(0);
  await store.importLocalParamScheme([scheme('cloud', { associationId: 'a', name: 'Later' })]);
  expect(store.localParamSchemeList).toMatchObject([{ id: 'a', name: 'Later', createdAt }]);
});

it('keeps the newer version of a scheme, whichever project brings it first', async () => {
  const first = scheme('a', { name: 'Oak', createdAt: 1000 });
  const second = { ...first, name: 'Oak, 3 mm', updateAt: 2000 };
  const third = { ...first, name: 'Oak, 4 mm', updateAt: 3000 };
  // Joins the two stores as the host would: what the project sends is imported here, and its
  // request for the lists is answered by a reload.
  host.answer = (event, data) => {
    if (event === 'UpdateParamSchemeList') return store.reload();
    return event === 'SaveLocalParamScheme'
      ? store.importLocalParamScheme(data).then(({ taken }) => taken > 0)
      : undefined;
  };
  const project = useProcessingParamStore();
  // The list has to hold the newer version after each step: second stays when first comes, gives
  // way to third, and third stays when second comes again.
  for (const [opened, expected] of [
    [second, second],
    [first, second],
    [third, third],
    [second, third],
  ]) {
    await project.importParamScheme([opened]);
    expect(store.localParamSchemeList).toEqual([expected]);
  }
  // Renaming sets updateAt to the present, far beyond the 3000 of third, so bringing third once
  // more doesn't undo it.
  await store.reNameParamScheme('a', 'Mine');
  await project.importParamScheme([third]);
  expect(store.localParamSchemeList[0].name).toBe('Mine');
});

it('brings schemes of the file into a new database only, so that deleted ones stay away', async () => {
  // An earlier version noted it here, where it outlived a lost database.
  localStorage.setItem('paramSchemesMigrated', '1');
  files.set(FILE, JSON.stringify([scheme('old'), scheme('older')]));
  await store.migrateFileData();
  await store.getLocalParamScheme();
  expect(ids().sort()).toEqual(['old', 'older']);
  // With writing made impossible, the file keeps both schemes after they have left the table. The
  // second migration must not bring them back, and the failed copy must not turn the deletion into
  // a failure.
  host.beforeWrite = () => {
    throw new Error('The disk is full.');
  };
  expect(await store.deleteLocalParamScheme(['old', 'older'])).toBe(true);
  await store.migrateFileData();
  await store.getLocalParamScheme();
  expect(ids()).toEqual([]);
});
