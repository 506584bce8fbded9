// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { useTemplates } from './use-templates';

/**
 * Requests for templates wait here until the test answers or fails them, so it can choose the
 * order in which they end.
 */
const asked: { ids: number[]; answer(): void; fail(): void }[] = [];
vi.mock('@/platform/services/community', () => ({
  getTemplateCategoryList: async () => ({
    list: [
      { id: 1, name: 'Animals' },
      { id: 2, name: 'Letters' },
    ],
  }),
  getTemplateListByCategory: ({ templateCategoryIds: ids }: { templateCategoryIds: number[] }) =>
    new Promise((resolve, reject) =>
      asked.push({
        ids,
        // The name tells which categories were asked for: ids 1 and 2 give "1+2".
        answer: () => resolve({ list: [{ id: ids.length, name: ids.join('+'), cover: '' }] }),
        fail: () => reject(new Error('lost')),
      }),
    ),
}));
vi.mock('@/platform/analytics/usage-client', () => ({ sensorsTrack: () => {} }));
vi.mock('@/platform/logger', () => ({ logger: { error: () => {} } }));

it('shows the templates of the categories that are chosen now, whatever comes late', async () => {
  const library = useTemplates();
  const names = () => library.templates.value.map(({ name }) => name);
  const loading = library.loadAll();
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  asked[0].answer();
  await loading;
  const [animals, letters] = library.categories.value;
  // Both are started before either is awaited; each asks at once, so the second already sends both
  // ids.
  const both = [library.toggle(animals), library.toggle(letters)];
  expect(asked.map(({ ids }) => ids)).toEqual([[], [1], [1, 2]]);
  // The newer request is answered first. The older answer, "1", comes after it and must not
  // replace "1+2".
  asked[2].answer();
  await both[1];
  asked[1].answer();
  await both[0];
  expect([names(), library.isLoading.value]).toEqual([['1+2'], false]);

  // This takes the first category out again; when its request fails, the tiles from before stay.
  const failing = library.toggle(animals);
  asked[3].fail();
  await failing;
  expect([library.hasFailed.value, names()]).toEqual([true, ['1+2']]);
});
