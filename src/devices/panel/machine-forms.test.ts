// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, it, vi } from 'vitest';
import { defineComponent, h } from 'vue';
import '@/project/testing/fake-host';
import { delay } from '@/platform/async';
import { neighbours } from '@/project/neighbours';
import { mount } from '@/ui/testing/mount';
import WidgetSwitch from '@/ui/widgets/widget-switch.vue';
import MachineForms from './machine-forms.vue';

const ModeForm = defineComponent({
  props: ['handler'],
  setup: ({ handler }) => {
    const report = (value: unknown) => handler('greedyTsp', value);
    return () => h(WidgetSwitch, { value: false, handler: report });
  },
});
vi.mock('../connector/connector-store', () => ({
  useConnectorStore: () => ({ dataSource: { on() {}, off() {} }, ext: { ui: { ProcessingModeForm: ModeForm } } }),
}));

it('never shows a switch at work whose value is set at once', async () => {
  setActivePinia(createPinia());
  const deviceDataHandler = vi.fn(async () => {});
  const source = { deviceDataHandler, updateCanvasId() {}, updateSelectedElements() {} };
  neighbours.job = { useDataSource: () => source } as never;
  const { root } = await mount(MachineForms);
  const control = root.querySelector<HTMLElement>('.n-switch')!;
  const looks: (string | null)[] = [];
  const observer = new MutationObserver(changes => looks.push(...changes.map(({ oldValue }) => oldValue)));
  observer.observe(control, { attributeFilter: ['class'], attributeOldValue: true });
  control.click();
  await vi.waitFor(() => expect(deviceDataHandler).toHaveBeenCalledWith('greedyTsp', true));
  await delay(20);
  expect(looks).not.toEqual([]);
  expect(looks.join()).not.toContain('loading');
});
