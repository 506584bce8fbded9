/*
 * Fills the disk under an open project three times and draws meanwhile, expecting a warning that
 * stays until there is room again. Then it kills the application and recovers the project, so that
 * the copy is judged by what comes back from it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { smallDisk } from './helpers/small-disk';

const ROOM = 600;
const NOTICE = 'a crash would lose them';

const disk = smallDisk(ROOM);
let app: App;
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
  const isOver = () => maker.project.evaluate(text => !document.body.innerText.includes(text), NOTICE);
  // The browser gave up everything at the second time, once it had written half a record at the first.
  for (const top of [0, 30, 60]) {
    disk.fill();
    for (const left of [40, 80, 120]) await maker.draw(`M${left} ${top}h20v20z`);
    await maker.sees(NOTICE);
    // The notice has to last while the disk is full, not just flash up once.
    await new Promise(done => setTimeout(done, 2000));
    expect(await isOver()).toBe(false);
    disk.makeRoom();
    await waitFor(isOver, 'the end of the message', 20_000);
  }

  app.host.kill('SIGKILL');
  await app.exited();
  await start();
  await new Maker(app, await app.view('common')).press('Recover');
  const project = await app.editor();
  // One shape from before the loop and three rounds of three make 10.
  await waitFor(
    () => app.ask(project, () => QCanvasManager.canvas?.viewport.getInteractiveElements().length === 10),
    'all shapes',
    60_000,
  );
});
