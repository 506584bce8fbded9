// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { mount } from '../testing/mount';
// Loaded before the form that it holds, which is where the two could block each other.
import WidgetPopoverGroup from './widget-popover-group.vue';

it('reports the changes of its form by name', async () => {
  const handler = vi.fn();
  const form = [{ name: 'air', label: 'Air', widget: 'switch' }];
  const props = { triggerSlot: { label: 'More' }, popContent: { form }, value: { air: false }, handler, show: true };
  await mount(WidgetPopoverGroup, props);
  await vi.waitFor(() => document.querySelector<HTMLElement>('.n-switch')!.click());
  await vi.waitFor(() => expect(handler).toHaveBeenCalledWith({ id: 'air', value: true }));
});
