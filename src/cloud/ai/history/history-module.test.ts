// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { createApp, ref } from 'vue';
import { startOnline } from '@/cloud/testing/online';
import { delay } from '@/platform/async';
import { openEditor } from '@/project/testing/open-editor';
import { ServiceFailure } from '../../../../simulator/services/server';
import { useImagoraPanelStore } from '../panel-store';
import HistoryModule from './history-module.vue';

// The test's document has no layout, so visibility is fixed to true: the component then believes
// that there is room for more at any time. The rest of the library stays real.
vi.mock('@vueuse/core', async original => ({ ...(await original<object>()), useElementVisibility: () => ref(true) }));

let online: Awaited<ReturnType<typeof startOnline>>;
beforeAll(async () => {
  online = await startOnline();
});
afterAll(() => online.stop());

it('loads pages while there is room, and asks a service that fails only once', async () => {
  await openEditor();
  online.signIn();
  const store = useImagoraPanelStore();
  store.updateShowModule('history');
  const asked: string[] = [];
  online.simulator.on('GET', '/ai/v3/mindloom/task/status', ({ query }) => {
    asked.push(query.get('page_number')!);
    // The first two answers promise 40 tasks but bring none, so the list stays unfinished and the
    // component has a reason to go on. Only the failure of the third request can end the asking.
    if (asked.length === 3) throw new ServiceFailure(500);
    return { totalCount: 40, list: [] };
  });
  const app = createApp(HistoryModule);
  app.mount(document.createElement('div'));
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  // `waitFor` returns as soon as the third request is there; this pause gives a fourth the time to
  // show up.
  await delay(200);
  expect(asked).toEqual(['1', '2', '3']);
  app.unmount();
});
