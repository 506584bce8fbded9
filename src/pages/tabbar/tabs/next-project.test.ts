// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { useTabsStore } from './tabs-store';
import { beginPage } from '../testing/begin-page';
import { prepareNextProject } from './next-project';
import type { TabRecord } from './tab-record';

/**
 * The ids that PrepareView was sent, in order; undefined is sent when no page is wanted.
 */
const asked: (string | undefined)[] = [];
beforeEach(() => {
  vi.useFakeTimers();
  beginPage();
  asked.length = 0;
  Object.assign(window.HxApi, {
    postMessageToMain: (target: string, data: { id?: string }) => {
      if (target === 'MAIN_PROCESS:PrepareView') asked.push(data.id);
      // The store accepts a new view only when the answer carries the id it asked for.
      return Promise.resolve({ id: data?.id });
    },
  });
});
afterEach(() => void vi.useRealTimers());

const tab = (id: string, status: TabRecord['status']): TabRecord => ({
  id,
  key: 'project',
  name: '',
  isChanged: false,
  status,
});
/**
 * Lets the watcher run, then passes the longer of the two rests. Emptying the list makes each call
 * return only what was asked since the last one.
 */
const rest = async () => {
  await nextTick();
  vi.advanceTimersByTime(5000);
  return asked.splice(0);
};

it('has the next project prepared once all is at rest, under the id that its tab gets', async () => {
  const tabs = useTabsStore();
  prepareNextProject();
  const [id] = await rest();
  expect(id).toBeTruthy();
  await tabs.PrepareAddNewTab();
  expect(tabs.tabsData.map(({ id: own }) => own)).toEqual([id]);
  // The new tab is still loading, which keeps the timer from starting.
  expect(await rest()).toEqual([]);
  tabs.UpdateTabInfo({ id, status: 'loaded' });
  const [next] = await rest();
  expect(next).toBeTruthy();
  expect(next).not.toBe(id);
});

it.each([
  ['a job runs', [tab('a', 'isProcessing')]],
  ['no other project may be opened', [...'abcdef'].map(id => tab(id, 'loaded'))],
])('has none while %s', async (_, open) => {
  const tabs = useTabsStore();
  prepareNextProject();
  // Takes the first preparation out of the list, so that what follows comes from the change of
  // tabs.
  await rest();
  tabs.tabsData = open;
  expect(await rest()).toEqual([undefined]);
  tabs.tabsData = [];
  expect(await rest()).toEqual([tabs.nextId]);
});
