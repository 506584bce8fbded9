/*
 * Checks the message centre with two pages of the application: one shows the messages, the other
 * is the tab bar with the button and its unread number. Messages come from the simulated service
 * over a live connection, or from the application itself through its main process. The tests share
 * both frames and one maker, who works in the message page unless told otherwise; after the crash
 * in the last test the message frame has to be fetched anew.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServices } from '../simulator/services';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { signIn } from './helpers/sign-in';

let services: Awaited<ReturnType<typeof startServices>>;
let app: App;
let centre: Frame;
let bar: Frame;
let maker: Maker;
const folder = mkdtempSync(join(tmpdir(), 'loomwork-messages-'));

const text = () => centre.evaluate(() => document.body.innerText);
const sees = (wanted: string) => maker.sees(wanted);
/**
 * An empty string means that no number is shown.
 */
const unread = () => bar.evaluate(() => document.querySelector<HTMLElement>('#messageCenterButton')!.innerText.trim());
/**
 * Asks the outer page which element lies on top at a point; its id tells which view would get a
 * click there.
 */
const reaches = (x: number, y: number) =>
  app.page.evaluate(([left, top]) => document.elementFromPoint(left, top)?.id, [x, y]);

beforeAll(async () => {
  services = await startServices(folder);
  app = await App.start({ services: services.simulator.settings });
  await app.launched();
  [centre, bar] = [await app.view('message'), await app.view('common')];
  maker = new Maker(app, centre);
  await bar.evaluate(() => HxApi.postMessageToAllView({ eventName: 'OpenNotifyListenerEvent' }));
  // Nothing is published before the one client is connected to the broker.
  await waitFor(() => services.messages.broker.clients === 1, 'the live connection');
});
afterAll(async () => {
  await app?.close();
  await services.simulator.close();
  rmSync(folder, { recursive: true });
});

it('shows a published message, lets it be read, and gives it to no other user', async () => {
  const { token } = services.accounts.register('ann@example.com', 'secret');
  await signIn(app, token);
  // Registering gives only a token here, while topics and the read state go by uid, so the service
  // is asked for it.
  const reply = await fetch(`${services.simulator.address}/user/info`, { headers: { utoken: token } });
  const { uid } = ((await reply.json()) as { data: { uid: string } }).data;
  // Signing in and listening to the user's topic are separate events. Publishing waits for the
  // second, so that the message can't come before its listener.
  await waitFor(() => services.messages.broker.isHeard(`uid/${uid}`), 'the user’s own topic');

  const { uuid } = await services.messages.publish({ title: 'A lamp for Ann' }, { uid });
  await sees('A lamp for Ann');
  await waitFor(async () => (await unread()) === '1', 'the unread number');
  // The tab bar's buttons above the card can still be pressed, and the home page beside it.
  expect([await reaches(1300, 20), await reaches(1300, 100), await reaches(700, 300)]).toEqual([
    'common',
    'message',
    'home',
  ]);

  await maker.click('#messageCenterButton', bar);
  await sees('Only show messages within a month');
  await maker.click('.message-item h3');
  // Reading has two effects that are checked apart: the service records it for this user, and the
  // number in the bar goes.
  await waitFor(() => services.messages.isReadBy(uuid, uid), 'the service to know');
  await waitFor(async () => (await unread()) === '', 'no unread number');

  await bar.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:Logout', { origin: '' }));
  // The page itself stays open through the logout, so the message has to be taken out of it.
  await waitFor(async () => !(await text()).includes('A lamp for Ann'), 'the message to go');
  await app.page.keyboard.press('Escape');
  await waitFor(async () => (await reaches(1300, 300)) === 'home', 'the home page');
});

it('runs nothing that a hostile message brings', async () => {
  // Every way in sets the same variable with a number of its own: 1 for the image, 2 for the link,
  // 3 for the script, 4 for the title and 5 for the button.
  const content =
    '<b>Hello</b><img src="x" onerror="hacked=1"><a href="javascript:hacked=2">x</a><script>hacked=3</script>';
  const events = { name: 'CloseTab', payload: {} };
  await services.messages.publish({
    title: '<img src=x onerror=hacked=4>',
    isNotify: false,
    isModal: true,
    modal: { content, buttons: [{ title: 'Go', link: 'javascript:hacked=5', events }] },
  });
  await sees('Hello');
  // Remembers how much output there was, so that only what follows the two clicks is searched for
  // CloseTab.
  const broadcasts = app.output.length;
  await maker.click('.message-dialog a');
  await maker.click('#btn-x-message-footer-0');
  await waitFor(async () => !(await text()).includes('Hello'), 'the dialog to close');
  // Asks whether the variable exists at all, so whatever value was set would be noticed.
  expect(await centre.evaluate(() => 'hacked' in window)).toBe(false);
  expect(app.output.slice(broadcasts)).not.toContain('CloseTab');
});

it('keeps a message of the application over a restart of the page', async () => {
  const notice = { uuid: 'own-1', title: 'The job is done', category: 'device', isNotify: true };
  // The notice is handed over as an argument because the function runs in the page and can't see
  // this test's variables.
  await bar.evaluate(data => HxApi.postMessageToMain('MESSAGE_VIEW:SendToMessageCenter', data), notice);
  await sees('The job is done');
  await app.crash('message');
  await waitFor(async () => {
    // The old frame died with the page, so each round fetches the current one. While the list
    // isn't there the result is undefined, and the wait goes on.
    centre = await app.view('message');
    await maker.pressIfThere('Messages', bar);
    return centre.evaluate(() => document.querySelector('.message-list')?.textContent?.includes('The job is done'));
  }, 'the message in the list');
});
