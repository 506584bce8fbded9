/*
 * Checks that a watcher of the shared status hears every report, even an "add" that follows an
 * "add" and leaves the value unchanged.
 */
import { expect, it } from 'vitest';
import { nextTick, watch } from 'vue';
import { useUsbDetect } from './use-usb-detect';

it('tells of the second machine that is plugged in, as of the first', async () => {
  const { status, setStatus } = useUsbDetect();
  const heard: string[] = [];
  watch(status, change => heard.push(change));
  for (const change of ['add', 'add', 'remove']) {
    setStatus(change);
    // Vue gathers changes before it runs watchers; without this wait the three reports would
    // arrive as one.
    await nextTick();
  }
  expect(heard).toEqual(['add', 'add', 'remove']);
});
