// From the press until one can draw, in a new project and in a file, beside an empty page with a canvas in the same browser.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { build } from '../scripts/build.mjs';
import { openTestHelpers } from '../scripts/test-helpers.mjs';
import { median } from './helpers/median.mjs';

const ROUNDS = 5;
const ELEMENTS = 5000;
/** So long a prepared page needs at most until it rests. */
const REST = 4000;
const pause = time => new Promise(done => setTimeout(done, time));

await build();
/**
 * Loads the TypeScript helpers, which plain Node couldn't import with their aliases and types.
 */
const helpers = await openTestHelpers();
const { App } = await helpers.load('/tests/app.ts');
const { Maker } = await helpers.load('/tests/helpers/maker.ts');
const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));
const app = await App.start();

/** Another window, so that ours stays in sight. */
async function openEmptyPage() {
  const context = await app.browser.createBrowserContext();
  const began = performance.now();
  const page = await context.newPage();
  await page.setContent('<canvas width="1000" height="700"></canvas>');
  await page.evaluate(async () => {
    const gl = document.querySelector('canvas').getContext('webgl2');
    gl.clearColor(1, 0, 0, 1);
    gl.clear(gl.COLOR_BUFFER_BIT);
    await new Promise(requestAnimationFrame);
    // Reading a pixel back forces the browser to finish the drawing, so the time includes the work
    // of the graphics process and not just the giving of commands.
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
  });
  const time = performance.now() - began;
  await context.close();
  return time;
}

async function open(request, isPrepared) {
  const [home, bar] = [await app.view('home'), await app.view('common')];
  // Either rests until the prepared page is ready or asks the main process for a view with an
  // empty request. Both happen before the clock starts.
  if (isPrepared) await pause(REST);
  else await bar.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:PrepareView', {}));
  // The addresses of the projects already open, handed to app.editor so that it can tell the new
  // one from them.
  const known = new Set(app.projects().map(frame => frame.url()));
  const began = performance.now();
  await home.evaluate(data => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', data), request);
  // The clock stops when app.editor hands over the project's editor.
  const project = await app.editor(known);
  return { time: performance.now() - began, project };
}

async function close(project) {
  const bar = await app.view('common');
  // The id of the tab comes from the Maker for this project, and the bar's view needs it to name
  // the tab to close.
  const { id } = new Maker(app, project);
  await bar.evaluate(tab => HxApi.postMessageToMain('COMMON_VIEW:CloseTab', { id: tab }), id);
}

async function saveFile(count) {
  const { project } = await open({}, false);
  const maker = new Maker(app, project);
  // Draws one rectangle by hand and waits until it shows, so the editor surely works before
  // records are imported and saved.
  await maker.keys('r');
  await maker.mouse.drag([300, 300], [500, 430]);
  await maker.shows({ types: 'RECT' });
  const path = join(folder, `plan-${count}.kvx`);
  writeFileSync(path, '');
  await project.evaluate(
    async (file, wanted) => {
      // Rows of 100: index 250 lies at x = 200 and y = 10.
      const records = Array.from({ length: wanted }, (_, index) => {
        const place = { x: (index % 100) * 4, y: Math.floor(index / 100) * 5 };
        return { type: 'RECT', ...place, width: 3, height: 4, scale: { x: 1, y: 1 } };
      });
      QCanvasManager.canvas.importDisplayJSON(records);
      kvxStores.project.updatePath(file);
      // Stops the run here, as the file would otherwise stay empty and the later times would
      // measure nothing.
      if (!(await kvxStores.project.projectSave())) throw new Error('The file wasn’t saved.');
    },
    path,
    count,
  );
  await close(project);
  return path;
}

/** What no opening can do without: a file's elements, read and drawn in a project that is there. */
async function readAndDraw(path) {
  // The project is opened and at rest before the clock starts within the page, so only reading,
  // parsing, importing and one painted frame count.
  const { project } = await open({}, true);
  await pause(REST);
  const time = await project.evaluate(async file => {
    const began = performance.now();
    const { canvas } = JSON.parse(await HxApi.fileHelper.read2Str(file));
    QCanvasManager.canvas.importDisplayJSON(canvas[0].displays, { autoSelected: false });
    await new Promise(done => requestAnimationFrame(() => setTimeout(done)));
    return performance.now() - began;
  }, path);
  await close(project);
  return time;
}

/**
 * The form in which the home view asks for a file: the path and name travel as JSON within the
 * request.
 */
const requestFor = path => ({
  serializedUrl: JSON.stringify({ path, name: basename(path) }),
  type: 'local',
  addNewTab: true,
});

try {
  await app.resize(1440, 900);
  await app.launched();
  const [small, large] = [await saveFile(1), await saveFile(ELEMENTS)];
  // The field most is the highest ratio to the empty page that passes. Ways without a path open a
  // new project.
  const ways = [
    { what: 'a new project', most: 3 },
    { what: 'a new project without a prepared page', isUnprepared: true, most: 12 },
    { what: 'a small file', path: small, most: 4 },
    { what: `a file of ${ELEMENTS} elements`, path: large, most: 12 },
    { what: `a file of ${ELEMENTS} elements without a prepared page`, path: large, isUnprepared: true, most: 20 },
  ];
  // One list of times for each way, at the same index.
  const times = ways.map(() => []);
  const empty = [];
  // Each round goes through the empty page and all ways, so that a slow spell of the computer
  // falls on all of them and not on one.
  for (let round = 0; round < ROUNDS; round++) {
    empty.push(await openEmptyPage());
    for (const [index, { path, isUnprepared }] of ways.entries()) {
      const { time, project } = await open(path ? requestFor(path) : {}, !isUnprepared);
      times[index].push(time);
      // Closes each project before the next opens, or the later ones would share the computer with
      // the earlier.
      await close(project);
    }
  }
  const reference = median(empty);
  for (const [index, { what, path, isUnprepared, most }] of ways.entries()) {
    const time = median(times[index]);
    // With 900 ms against 300 ms for the empty page the ratio is 3, which a limit of 3 still lets
    // pass.
    const ratio = time / reference;
    console.log(
      `Until one can draw in ${what}: ${time.toFixed(0)} ms; an empty page with a canvas: ${reference.toFixed(0)} ms; ratio ${ratio.toFixed(2)} (at most ${most})`,
    );
    if (path && !isUnprepared) {
      // The three runs follow one another, as each await ends before the next begins.
      const needed = median([await readAndDraw(path), await readAndDraw(path), await readAndDraw(path)]);
      console.log(`  ${(time - needed).toFixed(0)} ms more than reading and drawing need`);
    }
    if (ratio > most) process.exitCode = 1;
  }
} finally {
  await app.close();
  await helpers.close();
  rmSync(folder, { recursive: true, force: true });
}
