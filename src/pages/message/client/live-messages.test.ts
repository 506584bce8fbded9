// @vitest-environment happy-dom
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { openServices } from '../testing/services';
import { isSafeBroker } from './live-messages';
import { MessageClient } from './message-client';

/** On a busy machine, too. */
const PATIENCE = 20_000;
/**
 * Shared by the tests, so what one sets on the broker lasts into the next; those that shorten
 * passwordLife put it back to 3600.
 */
let services: Awaited<ReturnType<typeof openServices>>;
let client: MessageClient;
const begin = () => (client = new MessageClient({ platform: 'kvx', system: 'pc' }));
const isConnected = () => vi.waitFor(() => expect(client.live.mqttClient?.connected).toBe(true), PATIENCE);

// The page reads the services' addresses once.
beforeAll(async () => {
  services = await openServices();
});
// Also puts off a waiting retry, which could otherwise connect during the next test.
afterEach(() => client?.live.close());
afterAll(() => services.close());

it('is left with one connection when several reasons to make a new one meet', async () => {
  const { broker } = services.messages;
  // Ends a moment after the start; the clock is looked at every two seconds.
  broker.passwordLife = 4;
  begin();
  await isConnected();
  const first = client.live.mqttClient;
  // Only the first password ends early, so its clock asks for a new connection while the loop's
  // events do the same.
  broker.passwordLife = 3600;
  const end = Date.now() + 5000;
  while (Date.now() < end) {
    window.dispatchEvent(new Event('online'));
    // Comes while the first event's attempt still waits for its requests. The newer attempt number
    // makes the older one stop before it connects.
    window.dispatchEvent(new Event('online'));
    await new Promise(done => setTimeout(done, 300));
  }
  await isConnected();
  expect(client.live.mqttClient).not.toBe(first);
  await vi.waitFor(() => expect(broker.clients).toBe(1), PATIENCE);
  // The old connection may still be closing at the broker while the new one opens.
  expect(broker.mostClients).toBeLessThanOrEqual(2);
});

it('comes back after refused passwords and lost requests, with pauses', async () => {
  const { broker } = services.messages;
  // The password has ended before it is used, so the broker refuses it and the client has to
  // pause.
  broker.passwordLife = -1;
  services.simulator.requests.length = 0;
  begin();
  const asked = () => services.simulator.requests.filter(({ path }) => path.endsWith('/mqtt')).length;
  await vi.waitFor(() => expect(asked()).toBe(1), PATIENCE);
  services.simulator.faults.add({ family: 'messages', name: 'lost', times: 2 });
  broker.passwordLife = 3600;
  // The first pause lasts 2000 milliseconds, so after 1500 there must still be one request.
  await new Promise(done => setTimeout(done, 1500));
  expect(asked()).toBe(1);
  await isConnected();
});

it('hears of its own machines only', async () => {
  // '+' is a wildcard in MQTT and would stand for any serial number; isOneTopic keeps it out of
  // the topics.
  begin().setDeviceTopic({ devices: ['MD1'], deviceSnCode: ['A1', '+'] });
  const heard: string[] = [];
  client.on('mqttMessage', payload => heard.push((JSON.parse(payload) as { title: string }).title));
  await isConnected();
  client.setDeviceSnCode(['A2']);
  // Gives the new subscription time to reach the broker, as a message published earlier would be
  // missed.
  await new Promise(done => setTimeout(done, 200));
  for (const sn of ['A1', 'A2', 'B1']) await services.messages.publish({ title: sn }, { sn });
  await services.messages.publish({ title: 'MD1' }, { device: 'MD1' });
  // B1 is published before MD1, so with MD1 at the end of the list it is clear that B1 wasn't
  // heard.
  await vi.waitFor(() => expect(heard).toEqual(['A1', 'A2', 'MD1']), PATIENCE);
  await vi.waitFor(
    () => expect(client.messages.map(({ title }) => title).sort()).toEqual(['A1', 'A2', 'MD1']),
    PATIENCE,
  );
});

it.each([
  ['wss://broker.example/mqtt', true],
  ['ws://127.0.0.1:4180/mqtt', true],
  ['ws://broker.example/mqtt', false],
  ['mqtt://127.0.0.1:1883', false],
  ['nowhere', false],
])('trusts %s: %s', (address, isSafe) => expect(isSafeBroker(address)).toBe(isSafe));
