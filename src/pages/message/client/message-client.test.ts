// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { openServices } from '../testing/services';
import { MessageClient } from './message-client';
import { inRandomRounds } from '../../../../tests/helpers/random';

/** On a busy machine, too. */
const PATIENCE = 20_000;
/** Answers that the test holds back, while it wants to. */
const held: (() => void)[] = [];
/**
 * While this is true, an answer that has come in is kept back until the test releases it.
 */
let isHolding = false;
/**
 * The answer is awaited before the hold, so its content is already fixed and can be out of date by
 * the time it is released. A failed answer throws at the first await and is never held.
 */
const through = async <Answer>(answer: Promise<Answer>) => {
  const result = await answer;
  if (isHolding) await new Promise<void>(release => held.push(release));
  return result;
};

let services: Awaited<ReturnType<typeof openServices>>;
let ann = '';
let bob = '';
/**
 * Sorting the fresh array from map keeps the expectations independent of the list's order and
 * leaves the client's own list as it is.
 */
const titles = (client: MessageClient) => client.messages.map(({ title }) => title).sort();
/**
 * The count of -1 means that no unreadCount event has come yet. The MQTT connection is the last
 * step of the client's start, so waiting for it also waits for the user query and the
 * registration.
 */
const begin = async () => {
  const client = new MessageClient({ platform: 'kvx', system: 'pc' });
  const unread = { count: -1 };
  client.on('unreadCount', count => (unread.count = count));
  await vi.waitFor(() => expect(client.live.mqttClient?.connected).toBe(true), PATIENCE);
  return { client, unread };
};

beforeAll(async () => {
  services = await openServices(through);
  ann = services.accounts.register('ann@example.com', 'secret').token;
  bob = services.accounts.register('bob@example.com', 'secret').token;
  // Promise.all keeps the order of its input, so uids[0] belongs to ann and uids[1] to bob.
  const uids = await Promise.all(
    [ann, bob].map(async utoken => {
      const reply = await fetch(`${services.simulator.address}/user/info`, { headers: { utoken } });
      return ((await reply.json()) as { data: { uid: string } }).data.uid;
    }),
  );
  await services.messages.publish({ title: 'all', isNotify: false });
  await services.messages.publish({ title: 'ann', isNotify: true }, { uid: uids[0] });
  await services.messages.publish({ title: 'bob', isNotify: true }, { uid: uids[1] });
});
afterAll(() => services.close());
beforeEach(() => {
  localStorage.clear();
});

it('ends with the last user’s messages, whichever order the answers come in', () =>
  inRandomRounds({ seed: 7, rounds: 1 }, async random => {
    const { client, unread } = await begin();
    // The language step really changes the language each time, because the setter turns 'zh-CN'
    // into 'zh' and the getter gives that back.
    const steps = [
      () => (client.token = ann),
      () => (client.token = ''),
      () => (client.token = bob),
      () => (client.lang = client.lang === 'zh' ? 'en' : 'zh-CN'),
      () => void client.getOnlineMessages(),
    ];
    for (let round = 0; round < 12; round++) {
      isHolding = true;
      for (let step = 0; step < 8; step++) {
        random.pick(steps)();
        await new Promise(done => setTimeout(done, random.below(12)));
        // About one step in three releases a random held answer. With nothing held, below(1)
        // avoids an empty range, splice gives an empty array and ?. skips the call.
        if (random.chance(1 / 3)) held.splice(random.below(held.length || 1), 1)[0]?.();
      }
      // The round's last user is set while answers are still held, so answers for earlier users
      // are let go after this change. Round 0 ends with ann, round 1 with bob.
      client.token = round % 2 ? bob : ann;
      isHolding = false;
      // Nothing is added to held once isHolding is false, so this loop ends.
      while (held.length > 0) held.splice(random.below(held.length), 1)[0]();
      const own = round % 2 ? 'bob' : 'ann';
      await vi.waitFor(() => expect(titles(client)).toEqual(['all', own]), PATIENCE);
      // The right list may appear before a late answer arrives. The pause gives such an answer
      // time to spoil it, and then everything is checked once more.
      await new Promise(done => setTimeout(done, 60));
      expect([titles(client), unread.count]).toEqual([['all', own], 2]);
      expect(client.notifyMessages.every(({ title }) => title === own)).toBe(true);
    }
    client.live.close();
  }));

it('shows a message at once, and each card once', async () => {
  const { client } = await begin();
  const { uuid } = await services.messages.publish({ title: 'news' });
  await vi.waitFor(() => expect(client.notifyMessages.map(({ title }) => title)).toContain('news'), PATIENCE);
  while (client.notifyMessages.length > 0) client.shiftNotify();
  // The service hears late, or never, that they were shown.
  services.simulator.faults.add({ family: 'messages', name: 'failing', times: 1 });
  // A failure in getOnlineMessages is logged and not thrown, so both awaits end normally whichever
  // request meets the fault.
  await client.getOnlineMessages();
  await client.getOnlineMessages();
  expect(client.notifyMessages).toEqual([]);
  const message = client.messages.find(one => one.uuid === uuid)!;
  expect(message.status).toBe('unread');

  client.read(uuid);
  await vi.waitFor(() => expect(services.messages.isReadBy(uuid, client.clientID)).toBe(true), PATIENCE);
  const status = () => client.messages.find(one => one.uuid === uuid)?.status;
  // This fetch replaces the records, so status() looks the message up anew instead of using the
  // older object.
  await client.getOnlineMessages();
  expect(status()).toBe('read');
  // A new user starts without the former one's reads, so the same message counts as unread again.
  client.token = ann;
  await vi.waitFor(() => expect(status()).toBe('unread'), PATIENCE);
  client.live.close();
});

it('lets nothing but machines come up while one works', async () => {
  const { client } = await begin();
  const names = () => client.notifyMessages.map(({ title }) => title);
  const dialogs = () => client.modalMessages.map(({ title }) => title).sort();
  await services.messages.publish({ title: 'sale', isNotify: false, isModal: true, modal: { title: 'Sale' } });
  await vi.waitFor(() => expect(dialogs()).toEqual(['sale']), PATIENCE);
  // The cards are emptied first, so that the names compared below are just those that came up
  // after this point.
  while (client.notifyMessages.length > 0) client.shiftNotify();
  client.setJobRuns(true);
  await services.messages.publish({ title: 'offer', isModal: true, modal: { title: 'Offer' } });
  await vi.waitFor(() => expect(titles(client)).toContain('offer'), PATIENCE);
  // Without a database the message isn't kept.
  client.db = { add: () => Promise.resolve(1), update: () => Promise.resolve(1) } as never;
  // Only the message of category 'device' may come up during the job. The others wait, and follow
  // in the order they came once it ends.
  await client.send({ uuid: 'lid', title: 'lid open', category: 'device', isNotify: true });
  await client.send({ uuid: 'new', title: 'new version', category: 'app', isNotify: true });
  expect([names(), dialogs()]).toEqual([['lid open'], []]);
  client.setJobRuns(false);
  expect(names()).toEqual(['lid open', 'offer', 'new version']);
  expect(dialogs()).toEqual(['offer', 'sale']);
  client.live.close();
});
