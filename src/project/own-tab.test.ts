// @vitest-environment happy-dom
import { host } from './testing/fake-host';
import './testing/database';
import { expect, it } from 'vitest';
import { openEditor } from './testing/open-editor';
import { takeWishes } from './own-tab';

it('does what a tab was opened for once, however often its page begins anew', async () => {
  await openEditor('asked', false);
  const payload = { importPDF: true, certType: 'laser' };
  const tab = { id: 'asked', payload };
  host.answer = (event, data) => (event === 'UpdateTabInfo' ? void Object.assign(tab, data) : tab);
  expect(await takeWishes(['selectMaterial'])).toEqual({});
  expect(await takeWishes(['importImage', 'importPDF'])).toEqual(payload);
  expect(await takeWishes(['importImage', 'importPDF'])).toEqual({});
});
