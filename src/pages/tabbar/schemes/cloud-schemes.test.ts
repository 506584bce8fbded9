// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { sendServiceRequest } from '@/host/online/service-requests';
import { messages } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { ParameterSchemes } from '../../../../simulator/services/parameter-schemes';
import { ServiceSimulator } from '../../../../simulator/services/server';
import { useUserStore } from '../stores/user-store';
import { useParamSchemeStore } from './param-scheme-store';
import type { ParamScheme } from '@/protocol/param-scheme';

const simulator = new ServiceSimulator();
/**
 * The 2 is the room for schemes: the third one in the first test is refused.
 */
const cloud = new ParameterSchemes(simulator, 2);
beforeAll(async () => {
  await simulator.listen();
  // Takes the place of the host's channel, so that requests of the store go through the real
  // sendServiceRequest to the simulator.
  Object.assign(window, {
    $rpcClient: {
      sendSync: () => simulator.settings,
      invoke: (_: string, payload: never) => sendServiceRequest(payload),
    },
  });
});
afterAll(() => simulator.close());

/**
 * 5999 milliseconds become 5 seconds in the cloud; rounding instead of cutting off would give 6.
 */
const scheme = (id: string): ParamScheme => ({ id, name: id, processingType: 'RELIEF', data: {}, createdAt: 5999 });

it('keeps schemes in the cloud, and leaves all as it was when there is no room', async () => {
  setActivePinia(createPinia());
  useUserStore().uToken = 'token';
  const store = useParamSchemeStore();
  await store.cloudSync([scheme('a'), scheme('b')]);
  // Sending a again replaces its copy and adds none, but puts it behind b.
  await store.cloudSync([scheme('a')]);
  const ids = () => store.cloudParamSchemeList.map(({ associationId }) => associationId);
  expect(ids()).toEqual(['b', 'a']);
  expect(cloud.list[0]).toMatchObject({ name: 'b', dateCreatedAt: 5 });
  // Unlike the deletions, cloudSync passes the error on. It throws before the lists are read
  // again, so the store still shows b and a.
  await expect(store.cloudSync([scheme('c')])).rejects.toMatchObject({ code: 71301 });
  expect(ids()).toEqual(['b', 'a']);

  // The cloud's own id of b is kept before the deletion: schemes are deleted by associationId, but
  // views are told the cloud id.
  const [{ id }] = store.cloudParamSchemeList as [ParamScheme];
  messages.length = 0;
  expect(await store.deleteCloudParamScheme(['b'])).toBe(true);
  expect(ids()).toEqual(['a']);
  expect(messages.map(({ data }) => data.value)).toContainEqual([id]);
});

// Builds on the first test, which leaves a in the cloud. The list of the first token arrives after
// the change of user and is dropped, so the store stays empty although the cloud holds one scheme.
it('shows nobody the schemes of who was signed in before', async () => {
  setActivePinia(createPinia());
  useUserStore().uToken = 'token';
  const late = useParamSchemeStore().getCloudParamScheme();
  useUserStore().uToken = 'other';
  await late;
  expect([useParamSchemeStore().cloudParamSchemeList, cloud.list.length]).toEqual([[], 1]);
});
