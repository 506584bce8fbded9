// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { createApp } from 'vue';
import { delay } from '@/platform/async';
import RefreshBackground from './refresh-background.vue';

it('looks for no material once another machine was chosen', async () => {
  const appContext = { t: String, instanceId: 'one' };
  const camera = { refreshBackground: async () => {}, identifyMaterial: vi.fn() };
  const ext = { contexts: { appContext }, reactiveData: { connected: true }, camera, instanceId: 'one' };
  const page = document.createElement('div');
  const app = createApp(RefreshBackground, { ext });
  app.component('SvgIcon', {});
  app.mount(page);
  const press = async () => {
    page.querySelector('button')!.click();
    appContext.instanceId = meanwhile;
    await delay(0);
  };
  let meanwhile = 'another';
  await press();
  expect(camera.identifyMaterial).not.toHaveBeenCalled();
  meanwhile = 'one';
  await press();
  expect(camera.identifyMaterial).toHaveBeenCalledOnce();
});
