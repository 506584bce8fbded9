// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { setUpAccount } from '@/cloud/account';
import { startOnline } from '@/cloud/testing/online';
import { getLocalUToken } from '@/platform/services/environment';
import { openEditor } from '@/project/testing/open-editor';
import { ServiceFailure } from '../../../simulator/services/server';
import { useImagoraPanelStore } from './panel-store';
import type { HistoryTask } from './panel-types';

const STATUS = '/ai/v3/mindloom/task/status';
let online: Awaited<ReturnType<typeof startOnline>>;
beforeAll(async () => {
  online = await startOnline();
});
afterAll(() => online.stop());
beforeEach(async () => {
  await openEditor();
  online.signIn();
});

const task = (id: number, status = 3): HistoryTask => ({
  id: String(id),
  scene: 'Sorvane',
  status,
  estimated_duration: 0,
  created_at: 0,
  generated_param: {},
  result: [],
});

it('lists the history page by page, each task once', async () => {
  // Only task 3 is still being made, so it alone has to turn up in `loopList` after the first
  // page.
  const all = Array.from({ length: 25 }, (_, i) => task(i, i === 3 ? 2 : 3));
  const asked: string[] = [];
  online.simulator.on('GET', STATUS, ({ query }) => {
    const page = Number(query.get('page_number'));
    asked.push(`${page}`);
    return { totalCount: all.length, list: all.slice((page - 1) * 10, page * 10) };
  });
  const store = useImagoraPanelStore();
  await store.getHistoryList({ isFresh: true });
  expect(store.loopList).toEqual(['3']);
  // Begun here: the service's pages move on by one.
  all.unshift(task(99, 1));
  store.createHistoryItem(task(99, 1));
  // Still 10, not 11: the new task pushes the last one out of the list. That one, task 9, is now
  // the first of the service's second page and comes back with it.
  expect(store.historyList).toHaveLength(10);
  // Two pages are left for these four calls; the last two must not ask, since the list is
  // finished.
  for (let i = 0; i < 4; i++) await store.getHistoryList();
  expect(asked).toEqual(['1', '2', '3']);
  expect(store.historyList.map(({ id }) => id)).toEqual(all.map(({ id }) => id));
  expect(store.isHistoryFinished).toBe(true);
});

it('leaves out no page when a task is begun while the first one comes', async () => {
  const all = Array.from({ length: 25 }, (_, i) => task(i));
  const store = useImagoraPanelStore();
  online.simulator.on('GET', STATUS, ({ query }) => {
    // Begins a task while the first answer is still on its way, when the total isn't known yet.
    // The service's list never contains this task, so its pages don't move here.
    if (!store.historyTotalCount) store.createHistoryItem(task(99, 1));
    const page = Number(query.get('page_number'));
    return { totalCount: all.length, list: all.slice((page - 1) * 10, page * 10) };
  });
  await store.getHistoryList({ isFresh: true });
  while (!store.isHistoryFinished) await store.getHistoryList();
  // The 25 of the service and the one begun here.
  expect(store.historyList).toHaveLength(26);
});

it('follows what is being made, also what was begun while it asked', async () => {
  const store = useImagoraPanelStore();
  store.createHistoryItem(task(1, 1));
  store.createHistoryItem(task(2, 1));
  online.simulator.on('POST', STATUS, () => {
    // Begun during the request, so the answer can't mention task 3. It must stay in the list of
    // those followed nevertheless.
    store.createHistoryItem(task(3, 1));
    return [
      { id: '1', status: 3, result: [{ image_url: 'u' }] },
      { id: '2', status: 1, estimated_duration: '9' },
    ];
  });
  await store.loopHistoryList();
  expect(store.loopList).toEqual(['2', '3']);
  // New tasks are put in front, so the order is 3, 2, 1 and only the last one is done.
  expect(store.historyList.map(({ status }) => status)).toEqual([1, 1, 3]);
  // The service sent the text "9"; the store has to hold a number.
  expect(store.historyList[1].estimated_duration).toBe(9);
  online.simulator.on('POST', STATUS, () => {
    throw new ServiceFailure(500);
  });
  // The failure must neither reject nor drop the tasks, so that the next round can ask for them
  // again.
  await store.loopHistoryList();
  expect(store.loopList).toEqual(['2', '3']);
});

it('hands the login over to the maker’s own pages only', () => {
  setUpAccount();
  // Replaced so that no window opens; `opened` reads the address from the latest call.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const opened = () => new URL(String(open.mock.lastCall![0]));
  const store = useImagoraPanelStore();
  // The kind alone decides the page here, which is why the address can be empty. The page itself
  // travels in `r` and the login in `ut`.
  store.openAuthUrl('', 'credits_buy');
  const { address } = online.simulator;
  expect(opened().searchParams.get('r')).toBe(`${address}/credits/purchase?openFrom=kvx_imagora`);
  expect(opened().searchParams.get('ut')).toBe(getLocalUToken());
  expect(opened().origin).toBe(address);
  store.openAuthUrl('https://example.org/rules');
  // The whole address is compared: for a foreign page nothing may be added, above all no token.
  expect(opened().href).toBe('https://example.org/rules');
});
