// Selecting in a drawing of 5,000 elements with the object list open, beside the same with it closed.
import { withMachine } from './helpers/with-machine.mjs';

/** Milliseconds until all that panels tell of the selection stands there. */
const GOAL = 100;

await withMachine(async ({ project }) => {
  const times = await project.evaluate(async () => {
    const { canvas } = globalThis.QCanvasManager;
    const editor = globalThis.pinia._s.get('editorStore');
    // Rows of 100, 4 apart and 3 wide, so together they reach from 0 to 99 × 4 + 3 = 399.
    // showValues waits for exactly this width, so a change here must be made there too.
    const records = Array.from({ length: 5000 }, (_, i) => ({
      id: `e${i}`,
      type: 'RECT',
      x: (i % 100) * 4,
      y: Math.floor(i / 100) * 6,
      width: 3,
      height: 4,
      layerTag: '#00befe',
      layerColor: '#00befe',
    }));
    canvas.importDisplayJSON(records);
    const ids = canvas.getInteractiveElements().map(({ id }) => id);
    const pause = time => new Promise(done => setTimeout(done, time));
    // The timeout is set within a frame callback and runs after it, by which time the browser has
    // normally painted that frame.
    const painted = () => new Promise(done => requestAnimationFrame(() => setTimeout(done)));
    // Sorts the list in place, which is harmless here because the order of the rounds no longer
    // matters. Of 12 times it takes the seventh smallest.
    const median = list => list.sort((one, other) => one - other)[Math.floor(list.length / 2)];

    const valueOf = field => document.querySelector(`${field} input`)?.value;
    /** From nothing selected to the width of all in the strip and their speed in the panel. */
    async function showValues() {
      const [inPage, onScreen] = [[], []];
      for (let round = 0; round < 12; round++) {
        canvas.clearSelected();
        // Lets the work that follows the clearing end, so that it doesn't count towards the
        // selection.
        await pause(1500);
        const start = performance.now();
        canvas.selectAll();
        // The page's own steps end before the next frame.
        while (!(valueOf('#width') === '399' && valueOf('[data-name=speed]'))) await null;
        // Both times run from the same start: this one ends when the fields hold their values, the
        // next when they are painted as well.
        inPage.push(performance.now() - start);
        await painted();
        onScreen.push(performance.now() - start);
      }
      return { inPage: median(inPage), onScreen: median(onScreen) };
    }

    // Times a selection by id, from nothing selected to the next painted frame. The round is
    // passed on so that each one can pick another element; without that, repeated work might come
    // out faster.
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
    // The single elements are numbers 700 to 4900 in steps of 700, which stays within the 5,000.
    const measure = async () => ({
      one: await select(round => [ids[(round + 1) * 700]]),
      all: await select(() => ids),
    });
    await pause(2000);
    const values = await showValues();
    // Must come before the click below, since the list stays open from then on.
    const closed = await measure();
    const start = performance.now();
    document.querySelector('#layer-object').click();
    while (!document.querySelector('.object-item')) await painted();
    // Ends with the first painted check that finds a row of the list, so it is exact to about a
    // frame.
    const opening = performance.now() - start;
    await pause(1000);
    // The second measure runs only now, with the list open and a second of rest behind it.
    return { values, opening, closed, open: await measure() };
  });
  console.log(`5,000 elements: the list opens in ${times.opening.toFixed(0)} ms`);
  const { inPage, onScreen } = times.values;
  console.log(
    `selecting all: values after ${inPage.toFixed(0)} ms, painted after ${onScreen.toFixed(0)} (goal ${GOAL})`,
  );
  for (const what of ['one', 'all']) {
    const [open, closed] = [times.open[what], times.closed[what]];
    const ratio = open / closed;
    console.log(
      `selecting ${what}: ${open.toFixed(1)} ms; list closed ${closed.toFixed(1)} ms; ratio ${ratio.toFixed(2)} (at most 2)`,
    );
    // Only the ratio decides over the exit code; the goal for the values is just printed.
    if (ratio > 2) process.exitCode = 1;
  }
});
