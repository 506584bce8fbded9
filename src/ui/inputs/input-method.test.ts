// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { createApp, h, nextTick } from 'vue';
import EditableText from '../page/editable-text.vue';
import { kvxUI } from '../registry';

it('leaves Enter and Escape to the input method while a word is being put together', async () => {
  const updated: string[] = [];
  const root = document.body.appendChild(document.createElement('div'));
  const app = createApp({ render: () => h(EditableText, { text: '', onUpdated: text => updated.push(text) }) });
  app.use(kvxUI).mount(root);
  root.querySelector('span')!.click();
  await nextTick();
  const field = root.querySelector('input')!;
  field.value = '名';
  field.dispatchEvent(new Event('input'));
  // `isComposing` is the only difference between the presses that must be ignored and the one that
  // must count.
  const press = (key: string, isComposing: boolean) =>
    field.dispatchEvent(new KeyboardEvent('keydown', { key, isComposing, bubbles: true }));
  for (const key of ['Enter', 'Escape']) press(key, true);
  await nextTick();
  // Had Enter got through, `updated` would hold the word; had Escape got through, the field would
  // be gone. The same Enter outside a composition then hands the word over.
  expect([root.contains(field), updated]).toEqual([true, []]);
  press('Enter', false);
  expect(updated).toEqual(['名']);
  app.unmount();
});
