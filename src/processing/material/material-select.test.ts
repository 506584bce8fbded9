// @vitest-environment happy-dom
import { createPinia } from 'pinia';
import { afterEach, expect, it, vi } from 'vitest';
import { createApp } from 'vue';
import { registerMessageFrame } from '@/platform/message-senders';
import { neighbours } from '@/project/neighbours';
import { DataSourceManage } from '../parameters/data-source-manage';
import MaterialSelect from './material-select.vue';

const MAKER = 'https://designs.example';
vi.mock('@/platform/services/service-settings', async original => ({
  ...(await original<object>()),
  isMakerPage: (origin: string) => origin === MAKER,
}));

let clean = () => {};
afterEach(() => clean());

it.each([
  [MAKER, 1],
  ['https://elsewhere.example', 0],
])('lets a page of %s that is shown set the power %i times', async (origin, times) => {
  const setMatrixParamFromOutside = vi.fn();
  vi.spyOn(DataSourceManage, 'dataSource', 'get').mockReturnValue({ setMatrixParamFromOutside } as never);
  Object.assign(neighbours.materials, { materialList: [{ id: 0, name: 'None' }] });
  const app = createApp(MaterialSelect).use(createPinia());
  app.mount(document.createElement('div'));
  const frame = {} as Window;
  const forget = registerMessageFrame(() => frame, origin);
  clean = () => {
    forget();
    app.unmount();
  };
  const data = { action: 'SelectMaterial', id: 0, processingType: 'VECTOR_CUTTING', matrix: { power: 100 } };
  window.dispatchEvent(new MessageEvent('message', { data, source: frame, origin } as MessageEventInit));
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(setMatrixParamFromOutside).toHaveBeenCalledTimes(times);
});
