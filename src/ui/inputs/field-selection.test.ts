// @vitest-environment happy-dom
import { NCheckbox } from 'naive-ui';
import { expect, it } from 'vitest';
import { mount } from '../testing/mount';
import { letFieldsSelect } from './field-selection';

it('selects all of a field also after a press on a checkbox', async () => {
  letFieldsSelect();
  const { root } = await mount(NCheckbox, { label: 'A' });
  root.querySelector('.n-checkbox')!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  const field = document.body.appendChild(document.createElement('input'));
  // `dispatchEvent` returns false once a listener has prevented a cancelable event, so true means
  // that the selection may begin although the checkbox was pressed just before.
  const selects = field.dispatchEvent(new Event('selectstart', { bubbles: true, cancelable: true }));
  expect(selects).toBe(true);
});
