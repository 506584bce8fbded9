/*
 * Opens a project file that is full of addresses of a small HTTP listener, and expects that the
 * application contacts none of them. The listener puts connections and requests into one array,
 * which both tests read. The second test builds on the first: it kills the application that is
 * still running with the project open, starts it again on the same data folder and recovers the
 * project. The tests therefore have to run in their order.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { builtInMaterials } from '@/library/materials/built-in-materials';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { hasUnsavedCopy } from './helpers/recovery-copy';

/** What reaches a program of somebody else on this computer. */
const heard: string[] = [];
/**
 * The host header tells by which of the two host names the listener was reached, and the cookie
 * whether anything of the user went along. The answer allows any origin, so a page that asks gets
 * a proper reply.
 */
const listener = createServer(({ url, headers }, response) => {
  heard.push(`${headers.host}${url} ${headers.cookie ?? ''}`);
  response.setHeader('Access-Control-Allow-Origin', '*').end();
});
// A connection counts even if no request follows on it, as when a browser only connects ahead of
// time.
listener.on('connection', () => heard.push('a connection'));

/**
 * The project lies outside the data folder, so the second start, which is given no file, can only
 * find it through what the application has kept.
 */
const folder = mkdtempSync(join(tmpdir(), 'loomwork-strangers-'));
const file = join(folder, 'gift.kvx');
const dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-hosts-'));
let app: App;

/** A project that names the listener wherever one can. */
function writeProject(port: number): void {
  let count = 0;
  const address = (host = count % 2 ? '127.0.0.1' : 'x.loomwork.localhost') => `http://${host}:${port}/${++count}.png`;
  const markup = (text: string) => `${text}<img src="${address()}"><a href="${address()}">`;
  const place = { x: 20, y: 20, width: 30, height: 20, scale: { x: 1, y: 1 } };
  // A function, so that each fill gets three new addresses of its own.
  const fill = () => ({
    visible: true,
    color: 255,
    image: address(),
    texture: address(),
    pattern: `url(${address()})`,
  });
  const displays = [
    {
      ...place,
      type: 'BITMAP',
      id: 'a',
      name: markup('A'),
      base64: address(),
      originBase64: address(),
      src: address(),
    },
    { ...place, type: 'BITMAP', id: 'e', base64: address('127.0.0.1'), extraChannels: address('127.0.0.1') },
    { ...place, type: 'RECT', id: 'b', name: markup('B'), fill: fill(), href: address(), link: address() },
    {
      ...place,
      type: 'PATH',
      id: 'c',
      dPath: `M0 0H9V9Z url(${address()})`,
      stroke: fill(),
      mask: { type: 'BITMAP', base64: address() },
    },
    {
      ...place,
      type: 'TEXT',
      id: 'd',
      text: markup('D'),
      style: { fontSize: 20, fontFamily: `url(${address()})` },
      fontUrl: address(),
    },
  ];
  // Deep copies, so that nothing done to them can reach the built-in list itself.
  const [known, other] = structuredClone(builtInMaterials);
  const rows = (other.machineParas ?? []).map(row => ({
    ...row,
    matrixInfo: { image: address(), list: [] },
    paraMatrix: { frontImg: address() },
  }));
  // The first entry has the id of a built-in material, but another name and a high updatedAt: the
  // test expects that it does not replace the user's own. The second has a new id and has to
  // appear in the library.
  const materialList = [
    { ...known, images: [address()], updatedAt: 9e9, name: { en: 'Changed', zh: 'Changed' } },
    {
      ...other,
      id: 77_001,
      images: [address()],
      image: address(),
      saleUrl: address(),
      name: { en: markup('Gift wood'), zh: 'G' },
      machineParas: rows,
    },
  ];
  const device = { id: '', power: 20, materialList, materialTypeList: [] };
  const canvas = [
    { id: 'one', title: markup('One'), layerData: {}, groupData: {}, displays, extendInfo: { background: address() } },
  ];
  const document = {
    canvasId: 'one',
    canvas,
    extId: 'Marlo',
    extName: markup('Marlo'),
    device,
    cover: address('x.loomwork.localhost'),
  };
  writeFileSync(file, JSON.stringify(document));
}

beforeAll(async () => {
  // With port 0 the system picks a free port, which is known only once the server listens. The
  // file needs that port, and the application needs the file, hence this order.
  await new Promise<void>(done => void listener.listen(0, '127.0.0.1', done));
  writeProject((listener.address() as AddressInfo).port);
  app = await App.start({ dataFolder, args: [file] });
}, 180_000);
// The application is closed before its data folder is deleted. It may be undefined if the start
// has failed.
afterAll(async () => {
  await app?.close();
  listener.close();
  for (const one of [folder, dataFolder]) rmSync(one, { recursive: true, force: true });
});

it('tells nobody that a project was opened, whatever addresses it names, and keeps the user’s materials', async () => {
  await app.resize(1440, 900);
  await app.launched();
  const maker = await Maker.of(app);
  // The name of a typeface may be an address, too.
  await maker.press('OK');
  await app.look('opened');
  await maker.press('Material: Unknown material');
  // The material from the file is there, so the silence does not come from a list that was never
  // read.
  await maker.sees('Gift wood');
  await maker.sees('Basswood 3 mm');
  await app.look('materials');
  const known = await maker.project.evaluate(() => document.body.innerText.includes('Changed'));
  expect(known).toBe(false);
  await maker.press('Cancel');
  await new Maker(app, await app.view('common')).click('[id="home"]');
  const home = await app.view('home');
  await waitFor(() => home.evaluate(() => document.body.innerText.includes('gift')), 'the recent project');
  // A request may come late, so the array is checked only after three more seconds.
  await new Promise(done => setTimeout(done, 3000));
  expect(heard).toEqual([]);

  // It would have heard.
  const { port } = listener.address() as AddressInfo;
  // The same listener must hear an image that a page does load. Without this, an empty array could
  // also mean that it is deaf. The port is handed over as an argument because the function runs in
  // the page and can't see the test's variables.
  await home.evaluate(at => void (new Image().src = `http://127.0.0.1:${at}/control.png`), port);
  await waitFor(() => heard.some(line => line.includes('control')), 'a word to the listener');
});

it('asks none of the addresses either when the project comes back after a crash', { timeout: 180_000 }, async () => {
  const maker = await Maker.of(app);
  await new Maker(app, await app.view('common')).click(`[id="${maker.id}"]`);
  await waitFor(() => maker.project.evaluate(() => document.hasFocus()), 'the keyboard');
  await new Promise(done => setTimeout(done, 1000));
  await maker.keys('r');
  await maker.mouse.drag([600, 300], [700, 380]);
  await waitFor(() => hasUnsavedCopy(app, maker.id), 'the copy');
  await new Promise(done => setTimeout(done, 4000));
  // SIGKILL leaves the process no chance to tidy up or save, so the next start has only the copy
  // that was waited for above.
  app.host.kill('SIGKILL');
  await app.exited();
  await app.close();
  // The control request of the first test is still in the array. It is emptied once the old
  // process has gone, so that nothing late from there gets in.
  heard.length = 0;

  app = await App.start({ dataFolder });
  await app.launched();
  await new Maker(app, await app.view('common')).press('Recover');
  const back = await Maker.of(app);
  // Records that could not be read must have been kept before the silence means anything: by then
  // the project has been gone through. The canvas may still be missing while the page loads.
  const hasKept = () => back.project.evaluate(() => QCanvasManager.canvas?.unreadableRecords.length > 1);
  await waitFor(hasKept, 'what is out of reach');
  await app.look('back');
  expect(heard).toEqual([]);
});
