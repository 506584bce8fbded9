// @vitest-environment happy-dom
import { credits, kept, online, picture } from '../../testing/paid-pictures';
import { host } from '@/project/testing/fake-host';
import { expect, it } from 'vitest';
import { watch } from 'vue';
import { useBitmapCloudStore } from '@/project/stores/bitmap-cloud-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { useMessageStore } from '@/platform/message-store';
import { createAiFilterTask, useAiFilterQueue } from './filter-tasks';

/** Resolves with what the user is told in the end. */
async function restyle(meanwhile = () => {}) {
  const editor = useEditorStore();
  // Both arguments are 5: five tasks at most, and 5 as the interval in place of the queue's
  // default.
  editor.aiFilterQueue = useAiFilterQueue(5, 5);
  const { uid, token: ut } = online.ann;
  host.answer = event => event === 'GetUserInfo' && { ut, userInfo: { uid } };
  const record = { id: 'e1', type: 'BITMAP', base64: picture, originWidth: 20, originHeight: 10 };
  // Keeping the id matters: the task, the change and the deletion all find the bitmap by "e1".
  editor.canvas!.importDisplayJSON([record], { createNewID: false });
  const filtering = createAiFilterTask('e1', 'ink');
  // The call above has by now run to its first wait, so `originOf` was already asked about the
  // bitmap as it was; what is done here comes after that.
  meanwhile();
  await filtering;
  host.answer = () => undefined;
  return Object.values(useMessageStore().list);
}

/**
 * The id stays and the data differs, so the bitmap is still there but no longer shows the picture
 * that was sent.
 */
const change = () =>
  useEditorStore().canvas!.updateDisplayObjectsAttributes(
    { base64: `${picture}AAAA` },
    { displayObjectsQuery: ['e1'] },
  );

it('is offered when its picture was changed while that was sent', async () => {
  expect(await restyle(change)).toMatchObject([{ type: 'warning' }]);
});

it.each([
  ['deleted', () => useEditorStore().canvas!.removeElements(['e1'])],
  ['changed', change],
])('is offered when its picture is %s while the result is downloaded', async (_, act) => {
  const shown = () => Object.values(useMessageStore().list);
  // With `flush: 'sync'` the act runs inside the first change of the message list, not in a later
  // tick, so it comes before whatever follows that message. `once` keeps the messages after it
  // from setting it off again.
  const actLater = () => void watch(shown, () => act(), { once: true, flush: 'sync' });
  expect(await restyle(actLater)).toMatchObject([{ type: 'warning' }]);
  // `settleTask` is called at once only after a replacement; with an offer the task stays kept
  // until the user decides.
  expect(kept()).toHaveLength(1);
});

it('leaves the picture as it is when the service fails, says so and costs nothing', async () => {
  const before = credits();
  online.ai.outcome = 'error';
  expect(await restyle()).toMatchObject([{ type: 'error', contentI18nKey: 'editor.v1_0.aiFilter.generationFailed' }]);
  expect(credits()).toBe(before);
  expect(useBitmapCloudStore().getDisplayJSON('e1', { texture: true })?.base64).toBe(picture);
});
