// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import { createPinia, setActivePinia } from 'pinia';
import { expect, it, vi } from 'vitest';
import { createApp, nextTick, ref } from 'vue';
import { useEmbedPageNewStore } from '@/project/stores/embed-page-new-store';
import EmbedPageNew from './embed-page-new.vue';

const isOnline = ref(true);
vi.mock('@/platform/use-network', () => ({ useNetwork: () => ({ isOnline }) }));

it('keeps a map that is being made when the network fails for a moment', async () => {
  const pinia = createPinia();
  setActivePinia(pinia);
  const app = createApp(EmbedPageNew).use(pinia);
  app.mount(document.body.appendChild(document.createElement('div')));
  useEmbedPageNewStore().openEmbedPage('about:blank');
  const find = () => document.querySelector<HTMLElement>('#kvx-app-iframe');
  await vi.waitFor(() => expect(find()).toBeTruthy());
  const frame = find();
  isOnline.value = false;
  await nextTick();
  expect(frame!.style.display).toBe('none');
  isOnline.value = true;
  await nextTick();
  expect(find()).toBe(frame);
  expect(frame!.style.display).toBe('');
  app.unmount();
});
