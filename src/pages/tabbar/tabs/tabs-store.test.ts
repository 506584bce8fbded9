// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest';
import { MAX_TAB_LENGTH } from '@/protocol/view-events';
import { beginPage } from '../testing/begin-page';
import { useTabsStore } from './tabs-store';
import { useModalStore } from '../stores/modal-store';

beforeEach(beginPage);

it('tells once that there is no place for the files that are opened together', async () => {
  const [tabs, modals] = [useTabsStore(), useModalStore()];
  // Fills the strip exactly to its limit, so that each further request is turned away.
  tabs.tabsData = Array.from({ length: MAX_TAB_LENGTH }, (_, id) => ({
    id: `${id}`,
    key: 'project',
    name: '',
    isChanged: false,
  }));
  const open = () => Promise.all([1, 2, 3, 4].map(() => tabs.PrepareAddNewTab()));
  // The second round shows that the dialog comes again once the first one has been answered.
  for (let round = 0; round < 2; round++) {
    const opening = open();
    await expect.poll(() => modals.confirmModal.visible).toBe(true);
    modals.answerConfirm('positive');
    // A single answer settles all four requests, because they wait for the same promise.
    expect(await opening).toEqual([true, true, true, true]);
    expect(modals.confirmLeft()).toBe(false);
  }
});
