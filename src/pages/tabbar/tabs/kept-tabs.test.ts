// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { keptTabs } from './kept-tabs';
import type { TabRecord } from './tab-record';

afterEach(() => vi.restoreAllMocks());

it('knows each open tab though one has brought a picture that is too large to keep', () => {
  // Taken before the spy replaces it, so that small texts still reach the real storage.
  const setItem = Storage.prototype.setItem;
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
    // The first write carries the picture of 1000 characters and fails; the second, without
    // payloads, fits. Both tabs are then read back.
    if (text.length > 1000) throw new DOMException('full', 'QuotaExceededError');
    setItem.call(this, key, text);
  });
  const tab = (id: string, payload?: object): TabRecord => ({
    id,
    key: 'project',
    name: id,
    isChanged: false,
    payload,
  });
  keptTabs.write({ tabs: [tab('a'), tab('b', { image: 'x'.repeat(1000) })], currentId: 'b' });
  expect(keptTabs.read()).toEqual({ tabs: [tab('a'), tab('b')], currentId: 'b' });
});
