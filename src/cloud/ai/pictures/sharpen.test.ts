// @vitest-environment happy-dom
import { online, picture } from '../../testing/paid-pictures';
import { host } from '@/project/testing/fake-host';
import { expect, it } from 'vitest';
import { watch } from 'vue';
import { useMessageStore } from '@/platform/message-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { createImageEnhanceTask, useEnhanceTaskQueue } from './sharpen';

it('offers the result when its picture is changed while that is downloaded', async () => {
  const editor = useEditorStore();
  // `createImageEnhanceTask` takes its queue from the store, so the one with the short interval
  // has to be put there first.
  editor.enhanceImageQueue = useEnhanceTaskQueue(5, 5);
  const { uid, token: ut } = online.ann;
  host.answer = event => event === 'GetUserInfo' && { ut, userInfo: { uid } };
  const record = { id: 'e1', type: 'BITMAP', base64: picture, originWidth: 20, originHeight: 10 };
  editor.canvas!.importDisplayJSON([record], { createNewID: false });
  const messages = () => Object.values(useMessageStore().list);
  const change = () =>
    editor.canvas!.updateDisplayObjectsAttributes({ base64: `${picture}AAAA` }, { displayObjectsQuery: ['e1'] });
  // The first message comes while the result is being fetched, after the first look at the bitmap.
  // Changing it right then, hence `sync`, leaves it to the second look in `replaceOriginal` to
  // notice, and the offer appears instead of a replacement.
  watch(messages, change, { once: true, flush: 'sync' });
  await createImageEnhanceTask({ id: 'e1', originBase64: picture });
  expect(messages()).toMatchObject([{ type: 'warning' }]);
});
