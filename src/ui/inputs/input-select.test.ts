// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { mount } from '../testing/mount';
import InputSelect from './input-select.vue';

it('never reports that nothing is chosen', async () => {
  const changed = vi.fn();
  const { find } = await mount(InputSelect, { options: [{ value: 1, label: 'One' }], onFormChange: changed });
  // The library's own handler is called directly, since an empty choice is something it may hand
  // over; the null is dropped and only the 1 gets through.
  const choose = find('Select').props['onUpdate:value'] as (value: unknown) => void;
  choose(null);
  choose(1);
  expect(changed.mock.calls.map(call => call[0])).toEqual([1]);
});
