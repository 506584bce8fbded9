import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { smallDisk } from './helpers/small-disk';

const ROOM = 600;
const NOTICE = 'a crash would lose them';

const disk = smallDisk(ROOM);
let app: App;
/** Of the browser's databases. */
const logs = () =>
  (readdirSync(join(disk.folder, 'qarro-loomwork/browser/Default/IndexedDB'), { recursive: true }) as string[])
    .filter(name => /leveldb.\d+\.log$/.test(name))
    .join();
const start = async () => {
  app = await App.start({ dataFolder: disk.folder });
  await app.launched();
};
beforeAll(start, 180_000);
afterAll(async () => {
  await app?.close();
  disk.remove();
});

it('says that the copy can’t follow, and has everything as soon as there is room', { timeout: 300_000 }, async () => {
  const maker = await Maker.begin(app);
  await maker.draw('M0 0H20V20Z');
  const log = logs();
  disk.fill();
  for (const left of [40, 80, 120]) await maker.draw(`M${left} 0H${left + 20}V20Z`);
  await maker.sees(NOTICE);
  await app.look('full disk');
  const isOver = () => maker.project.evaluate(text => !document.body.innerText.includes(text), NOTICE);
  await new Promise(done => setTimeout(done, 5000));
  expect(await isOver()).toBe(false);
  disk.makeRoom();
  await waitFor(isOver, 'the end of the message', 20_000);
  await waitFor(() => logs() !== log, 'another log than the one with half a record', 20_000);

  app.host.kill('SIGKILL');
  await app.exited();
  await start();
  await new Maker(app, await app.view('common')).press('Recover');
  const project = await app.editor();
  await waitFor(
    () => app.ask(project, () => QCanvasManager.canvas?.viewport.getInteractiveElements().length === 4),
    'all shapes',
    60_000,
  );
});
