// Selecting in a drawing of 5,000 elements with the object list open, beside the same with it closed.
import { build } from '../scripts/build.mjs';
import { openTestHelpers } from '../scripts/test-helpers.mjs';

await build();
const helpers = await openTestHelpers();
const { App } = await helpers.load('/tests/app.ts');
const { Editor } = await helpers.load('/tests/helpers/editor.ts');
const app = await App.start();
try {
  const { project } = await Editor.open(app);
  const times = await project.evaluate(async () => {
    const { canvas } = globalThis.QCanvasManager;
    const editor = globalThis.pinia._s.get('editorStore');
    const records = Array.from({ length: 5000 }, (_, i) => ({
      ...{ id: `e${i}`, type: 'RECT', x: (i % 100) * 4, y: Math.floor(i / 100) * 6, width: 3, height: 4 },
      ...{ layerTag: '#00befe', layerColor: '#00befe' },
    }));
    canvas.importDisplayJSON(records);
    const ids = canvas.getInteractiveElements().map(({ id }) => id);
    const pause = time => new Promise(done => setTimeout(done, time));
    const painted = () => new Promise(done => requestAnimationFrame(() => setTimeout(done)));
    const median = list => list.sort((one, other) => one - other)[Math.floor(list.length / 2)];

    async function select(wanted) {
      const all = [];
      for (let round = 0; round < 7; round++) {
        canvas.clearSelected();
        editor.updateTree();
        await pause(300);
        const start = performance.now();
        canvas.updateSelectedByIds(wanted(round));
        editor.updateTree();
        await painted();
        all.push(performance.now() - start);
      }
      return median(all);
    }
    const measure = async () => ({
      one: await select(round => [ids[(round + 1) * 700]]),
      all: await select(() => ids),
    });
    await pause(2000);
    const closed = await measure();
    const start = performance.now();
    document.querySelector('#layer-object').click();
    while (!document.querySelector('.object-item')) await painted();
    const opening = performance.now() - start;
    await pause(1000);
    return { opening, closed, open: await measure() };
  });
  console.log(`5,000 elements: the list opens in ${times.opening.toFixed(0)} ms`);
  for (const what of ['one', 'all']) {
    const [open, closed] = [times.open[what], times.closed[what]];
    const ratio = open / closed;
    console.log(
      `selecting ${what}: ${open.toFixed(1)} ms; list closed ${closed.toFixed(1)} ms; ratio ${ratio.toFixed(2)} (at most 2)`,
    );
    if (ratio > 2) process.exitCode = 1;
  }
} finally {
  await app.close();
  await helpers.close();
}
