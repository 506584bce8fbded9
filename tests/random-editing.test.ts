/*
 * Edits drawings at random and checks that the app stays in agreement with itself. The first test
 * compares the canvas with the panels after each step, then undoes and redoes the whole round and
 * compares the stored records. The second cuts pictures with texts and shapes and compares the
 * look and the processing settings in the saved file and in another project. Both take steps by
 * name from a table and collect the names in `done`, so that a failure tells which steps led to
 * it. They share one `maker` and `beginning`, the point in the history where a round starts.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { type App, waitFor } from './app';
import { readCanvasAndPanels } from './helpers/canvas-and-panels';
import type { Place } from './helpers/hand';
import { handFiles } from './helpers/hand-files';
import { Maker } from './helpers/maker';
import { inRandomRounds, limitOf, type Random } from './helpers/random';

const PATIENCE = 180_000;
const STEPS = 24;
const CUTTING_STEPS = 8;
/** A part of the drawing that stays free while the layers are listed beside it. */
const SHEET = { left: 400, top: 260, right: 1080, bottom: 740 };
const CORNER = [SHEET.right, SHEET.top] as const;

const machine = new SimulatedMachine({ power: 20, name: 'Workshop' });
const cable = new SerialSide(machine);
const folder = mkdtempSync(join(tmpdir(), 'loomwork-random-'));
const drawing = join(folder, 'leaf.svg');
let app: App;
let maker: Maker;
/** The step after which a round begins. */
let beginning = 0;

beforeAll(async () => {
  writeFileSync(
    drawing,
    '<svg xmlns="http://www.w3.org/2000/svg" width="40mm" height="20mm" viewBox="0 0 40 20"><path d="M0 10Q20 -10 40 10Q20 30 0 10Z" fill="none" stroke="red"/></svg>',
  );
  maker = await Maker.start({ cable });
  ({ app } = maker);
  await maker.connect('Workshop');
}, PATIENCE);
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  machine.dispose();
  rmSync(folder, { recursive: true, force: true });
});

const run: Frame['evaluate'] = (code, ...given) => maker.project.evaluate(code, ...given);
const press = (keys: string) => maker.keys(keys);
async function drag(random: Random): Promise<void> {
  // The start keeps 120 from the right and lower edges and the way is at most 120 long, so a drag
  // stays on the sheet: from 960 it ends at 1080 at the farthest. With at least 40 in each
  // direction it isn't taken for a click.
  const x = random.between(SHEET.left, SHEET.right - 120);
  const y = random.between(SHEET.top, SHEET.bottom - 120);
  await maker.mouse.drag([x, y], [x + random.between(40, 120), y + random.between(40, 120)]);
}

/** The drawing as it is stored, from the back to the front. A text's letters are made anew each time. */
const records = () =>
  run(() => {
    const all: any[] = QCanvasManager.canvas.getMultiDisplayJSON('all');
    const plain = all.map(({ charJSONs: _, ...record }) => record as Record<string, unknown>);
    return plain.sort((one, other) => Number(one.zOrder) - Number(other.zOrder));
  });

const compare = () => maker.project.evaluate(readCanvasAndPanels);

/** Panels follow a moment later. */
async function expectTruth(after: string): Promise<void> {
  // Values in `frame` may differ by one. Two missing values are equal, while a single missing one
  // gives NaN, which isn't near.
  const isNear = (one?: number, other?: number) => one === other || Math.abs(one! - other!) <= 1;
  const isTrue = async () => {
    const { canvas, panels } = await compare();
    const areSame = isDeepStrictEqual({ ...canvas, frame: [] }, { ...panels, frame: [] });
    return areSame && canvas.frame.every((value, i) => isNear(value, panels.frame[i]));
  };
  // When the time is up, both sides are read again and compared by `expect`, whose message shows
  // where they differ. `after` stands on both sides, so it adds no difference of its own.
  await waitFor(isTrue, after, 8000).catch(async () => {
    const { canvas, panels } = await compare();
    expect({ after, ...panels }).toEqual({ after, ...canvas });
  });
}

/**
 * The key is the name that is picked and reported. A step that finds nothing to work on does
 * nothing. As the names are picked from the keys, adding or moving one changes which steps a given
 * seed leads to.
 */
const steps: Record<string, (random: Random) => Promise<unknown>> = {
  async draw(random) {
    await press(random.pick(['r', 'c', 'l']));
    await drag(random);
  },
  async 'select all'() {
    await press('Control+a');
  },
  async 'select a row'(random) {
    const rows = await run(() =>
      [...document.querySelectorAll<HTMLElement>('.object-item')].map(row => row.dataset.key!),
    );
    if (!rows.length) return;
    await maker.clickIfThere(`.object-item[data-key="${random.pick(rows)}"]`);
    await maker.mouse.point(CORNER);
  },
  async paste() {
    await press('Control+c');
    await press('Control+v');
  },
  import: () => handFiles(maker.project, 'drop', drawing),
  group: () => press('Control+g'),
  ungroup: () => press('Control+Shift+g'),
  lock: () => press('Control+Alt+l'),
  delete: () => press('Delete'),
  async 'change the processing'(random) {
    if (!(await maker.clickIfThere('[data-name="processingType"] .n-base-selection'))) return;
    await waitFor(() => maker.project.$('.n-base-select-option'), 'the ways of processing');
    await maker.pressIfThere(random.pick(['Score', 'Cut', 'Engrave (fill)']));
    await press('Escape');
  },
  async 'type a value'(random) {
    const name = random.pick(['X', 'Y', 'W', 'H']);
    const field = `.transform-section [aria-label="${name}"]`;
    if (!(await maker.project.$(`${field}:enabled`)) || !(await maker.clickIfThere(field))) return;
    // Marks the old value, so that the new one, from 10 to 89, replaces it instead of being added
    // to it.
    await press('Control+a');
    await app.page.keyboard.type(String(10 + random.below(80)));
    await press(random.pick(['Enter', 'Tab']));
  },
  // Steps up to `beginning` belong to the preparation of the round. With `beginning` at 5, undo is
  // pressed when 6 steps are applied but not when 5 are, or the squares of the start could vanish
  // in the middle of a round.
  undo: async () => (await history()).applied > beginning && press('Control+z'),
  redo: () => press('Control+Shift+z'),
};

/** How many steps are applied, and how many there are. */
const history = () =>
  run(() => {
    const { operationStack, stackPointer } = kvxStores.operation.historyManager;
    return { applied: stackPointer, all: operationStack.length };
  });
/** What is pasted or imported is on its way for a moment. */
const hasArrived = () =>
  run(async () => {
    const { editor } = kvxStores;
    await editor.changesEnd();
    return !editor.isCopying() && !pinia._s.get('importStore').materialLoading;
  });
const arrived = () => waitFor(hasArrived, 'what was pasted or imported');
async function stepTo(wanted: number): Promise<void> {
  // One press is meant to move one step, and the next waits until the pointer has moved. From 9 to
  // 7 that is undo twice. A press that changes nothing ends in an error that names the step where
  // it hung.
  for (let { applied } = await history(); applied !== wanted; { applied } = await history()) {
    const before = applied;
    await press(applied > wanted ? 'Control+z' : 'Control+Shift+z');
    await waitFor(async () => (await history()).applied !== before, `step ${before}, on the way to ${wanted}`);
  }
}
/** As far as it goes. A step counts as made while it still changes the drawing: one more, of which there is none, waits. */
async function redoAll(): Promise<void> {
  await stepTo((await history()).all);
  await run(async () => void (await kvxStores.operation.historyManager.redo()));
}

it(
  'lists what is drawn after each step, and undo leads back to the very records of the beginning',
  () =>
    inRandomRounds({ rounds: 1 }, async random => {
      await run(seed => {
        const { canvas } = QCanvasManager;
        // Clears what the round before has left. The two new squares carry the seed in their ids
        // and have different layer tags, so there is more than one layer to list from the start.
        canvas.removeElements('all', true);
        const square = (id: string, x: number, layerTag: string) => {
          const place = { x, y: 60, width: 40, height: 30, scale: { x: 1, y: 1 } };
          return { id, type: 'RECT', ...place, layerTag, layerColor: layerTag };
        };
        canvas.importDisplayJSON([square(`a${seed}`, 80, '#00befe'), square(`b${seed}`, 160, '#fe0002')]);
        canvas.clearSelected();
      }, random.seed);
      const isListOpen = () => document.getElementById('leftSidePanel')!.offsetWidth > 0;
      if (!(await run(isListOpen))) await maker.click('#layer-object');
      await maker.mouse.point(CORNER);
      await expectTruth('the beginning');
      const start = await records();
      // Clearing and importing lie below this point, so undoing back to it must give the records
      // in `start`.
      beginning = (await history()).applied;

      const done: string[] = [];
      for (let step = 0; step < STEPS; step++) {
        const name = random.pick(Object.keys(steps));
        done.push(name);
        await steps[name](random);
        await arrived();
        // The strip waits for the end of a double click and while the mouse is over a list.
        await maker.mouse.point([SHEET.right, SHEET.top + random.below(20)]);
        await expectTruth(done.join(', '));
      }
      await press('Escape');
      // The random steps may end with some of them undone. All are made again first, so that `end`
      // is the top of the history, the state that the last `redoAll` reaches once more.
      await redoAll();
      const end = await records();
      await stepTo(beginning);
      await expectTruth(`${done.join(', ')}, all undone`);
      expect(await records(), `${done.join(', ')}, all undone`).toEqual(start);
      await redoAll();
      expect(await records(), `${done.join(', ')}, made again`).toEqual(end);
    }),
  limitOf(PATIENCE),
);

// ---- pictures, and texts that cut them

/** Each ends an edit, or goes on in it. */
const ends = ['Escape', 'Control+s', 'Control+z', 'Enter'];

/** One of each kind, if there are such. Answers where the last one is seen. */
async function selectKinds(random: Random, ...kinds: string[]): Promise<Place | undefined> {
  // What the step before has left open. The first press may only leave a field.
  do await press('Escape');
  while (await run(() => Boolean(QCanvasManager.canvas.bitmapMaskEditing ?? QCanvasManager.canvas.subEditMode)));
  return run(
    (wanted, choice): Place | undefined => {
      const canvas = QCanvasManager.canvas as any;
      const free: any[] = canvas.getInteractiveElements().filter((one: any) => one.enableTransform);
      // A kind is a type, several types in one string, or `masked`. `RECT CIRCLE PATH` takes any
      // of the three. What has a mask is found only as `masked`, so a picture that is already cut
      // isn't chosen as a plain one.
      const isOf = (kind: string, { type, mask }: any) => (kind === 'masked' ? mask : kind.includes(type) && !mask);
      const chosen = wanted.flatMap(kind => {
        const those = free.filter(one => isOf(kind, one));
        // The choice is a fraction: 0.6 of 5 elements gives index 3. An empty list gives
        // undefined, which becomes nothing at all, so `chosen` ends up shorter than `wanted` and
        // the step is left out.
        return those[Math.floor(choice * those.length)] ?? [];
      });
      if (chosen.length < wanted.length) return undefined;
      canvas.selectSpecDisplays(chosen.map(({ id }) => id));
      // The bounds are measured within the canvas, the mouse within the window. With the canvas at
      // 300, an element at 100 that is 80 wide has its middle at 300 + 100 + 40 = 440.
      const { left, top } = canvas.app.view.getBoundingClientRect();
      const { x, y, width, height } = chosen.at(-1).getBounds();
      return [left + x + width / 2, top + y + height / 2];
    },
    kinds,
    random.next(),
  );
}

const cuttingSteps: typeof steps = {
  async write(random) {
    await press('t');
    await maker.mouse.click([
      random.between(SHEET.left, SHEET.right - 200),
      random.between(SHEET.top, SHEET.bottom - 60),
    ]);
    await maker.type(random.pick(['Hallo', 'Om', 'Wij']));
    await press(random.pick(ends));
  },
  async 'write on'(random) {
    const place = await selectKinds(random, 'TEXT');
    if (!place) return;
    await maker.mouse.doubleClick(place);
    await maker.type(random.pick(['a', 'xy']));
    await press(random.pick(ends));
  },
  async 'set a text'(random) {
    if (!(await selectKinds(random, 'TEXT'))) return;
    const more = random.pick([{ letterSpacing: 6 }, { leading: 8 }, { curveY: 30 }, { isWeld: true }]);
    // What was picked comes last and wins: with `{ letterSpacing: 6 }` the spacing is 6, otherwise
    // 3.
    const style = { fontSize: 30, letterSpacing: 3, ...more };
    await run(attributes => kvxStores.editor.updateDisplayAttr(attributes), { style });
  },
  async 'cut a picture'(random) {
    // The text stands twice in the list, which makes it likelier than a shape. What cuts is also
    // the last kind, so `place` is its middle and not the picture's, and `moveMask` drags from
    // there.
    const place = await selectKinds(random, 'BITMAP', random.pick(['TEXT', 'TEXT', 'RECT CIRCLE PATH']));
    if (!place) return;
    await maker.press('Create mask');
    await moveMask(random, place);
  },
  async 'move a mask'(random) {
    const place = await selectKinds(random, 'masked');
    if (!place) return;
    await maker.press('Edit mask');
    await moveMask(random, place);
  },
  async 'release a mask'(random) {
    if (await selectKinds(random, 'masked')) await maker.press('Release mask');
  },
};

async function moveMask(random: Random, [x, y]: Place): Promise<void> {
  // Moving and typing are left to chance, the key at the end is not. Whatever that key leaves
  // open, `selectKinds` closes before the next step that selects through it.
  if (random.chance()) await maker.mouse.drag([x, y], [x + random.between(-30, 30), y + random.between(-20, 20)]);
  if (random.chance(0.3)) await steps['type a value'](random);
  await press(random.pick(ends));
}

/** What is seen of the sheet, two pixels for each millimetre. */
async function pictureOf(project: Frame): Promise<Buffer> {
  const address = await project.evaluate(async () => {
    const canvas = QCanvasManager.canvas as any;
    const all: any[] = canvas.getInteractiveElements();
    for (const element of all) await element.whenReady?.();
    // 300 by 250 at two pixels each gives 600 by 500 pixels. They travel as a data URL, because
    // `evaluate` brings back only data that can be serialized.
    const shot = await canvas.getDisplaysShot(all, { x: 0, y: 0, width: 300, height: 250 }, 2);
    return shot.canvas.toDataURL() as string;
  });
  return Buffer.from(address.split(',')[1], 'base64');
}

/** How many pixels tell one picture from another: the edge of a line may fall a little differently. */
async function countDifferent(...pictures: Buffer[]): Promise<number> {
  // White in place of transparency leaves three bytes for each pixel, on which the loop below
  // relies with its steps of 3.
  const read = (picture: Buffer) => sharp(picture).flatten({ background: '#fff' }).raw().toBuffer();
  const [one, other] = await Promise.all(pictures.map(read));
  let count = 0;
  for (let i = 0; i < one.length; i += 3)
    if ([0, 1, 2].some(channel => Math.abs(one[i + channel] - other[i + channel]) > 128)) count++;
  return count;
}

async function expectSame(drawn: Buffer, project: Frame, where: string): Promise<void> {
  let last!: Buffer;
  // Fewer than 20 of the 300 000 pixels may differ. `last` keeps the latest picture for the error
  // message and for the images written below.
  const isSame = async () => (await countDifferent(drawn, (last = await pictureOf(project)))) < 20;
  await waitFor(isSame, `the same picture ${where}`, 15_000).catch(async error => {
    // With a folder in `LOOK`, both pictures are written there as `drawn.png` and `last.png`.
    if (process.env.LOOK)
      for (const [name, picture] of Object.entries({ drawn, last }))
        writeFileSync(`${process.env.LOOK}/${name}.png`, picture);
    throw new Error(`${error.message} ${await countDifferent(drawn, last)} pixels differ.`);
  });
}

/** How each element is processed, whatever its id is there. */
const settingsOf = (project: Frame) =>
  project.evaluate(() => {
    const records = ext.dataSource.getProcessingData();
    const settings = QCanvasManager.canvas.getInteractiveElements().map(({ id, type }) => {
      // An element without a record gives its type and two empty places instead of an error.
      const { processingType, data } = records[id] ?? { data: {} };
      return [type, processingType, data[processingType]?.parameter.customize.power].join(' ');
    });
    return settings.sort();
  });

it(
  'looks and is processed the same when it was saved and opened, and in another project',
  async () => {
    // Twelve stripes of 50 with gaps of 50 fill the width of 1200. On the sheet a stripe is 50 /
    // 15 = 3.3 mm wide, about 7 pixels in `pictureOf`, so a picture that is inverted or turned
    // differs in far more than 20 pixels.
    const stripes = Array.from({ length: 12 }, (_, i) => `<rect x="${i * 100}" width="50" height="900" fill="#246"/>`);
    const photo = await sharp(
      Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="900">
      <rect width="1200" height="900" fill="#fc8"/>${stripes.join('')}</svg>`),
    )
      .png()
      .toBuffer();
    // Serves all rounds and is therefore emptied before each paste.
    const other = await Maker.begin(app);
    const bar = await app.view('common');
    await inRandomRounds({ rounds: 1 }, async random => {
      await maker.show();
      const file = join(folder, `plan ${random.seed}.kvx`);
      writeFileSync(file, '');
      await run(
        (seed, base64, path) => {
          const { canvas } = QCanvasManager;
          canvas.finishCurMode();
          canvas.removeElements('all', true);
          const base = { layerTag: '#00befe', layerColor: '#00befe', scale: { x: 1, y: 1 } };
          const size = { originWidth: 1200, originHeight: 900, width: 80, height: 60, scale: { x: 1 / 15, y: 1 / 15 } };
          canvas.importDisplayJSON([
            { ...base, ...size, type: 'BITMAP', id: `p${seed}`, x: 90, y: 60, base64 },
            { ...base, ...size, type: 'BITMAP', id: `q${seed}`, x: 180, y: 90, base64, colorInverted: true },
            { ...base, type: 'RECT', id: `r${seed}`, x: 110, y: 80, width: 40, height: 30 },
          ]);
          canvas.clearSelected();
          kvxStores.project.updatePath(path);
        },
        random.seed,
        `data:image/png;base64,${photo.toString('base64')}`,
        file,
      );
      // Set anew, because `undo` from the first table can be picked here too.
      beginning = (await history()).applied;
      const done: string[] = [];
      for (let step = 0; step < CUTTING_STEPS; step++) {
        const table = step < 2 || random.chance(0.6) ? cuttingSteps : steps;
        // What is locked isn't copied with all others.
        const others = Object.keys(table).filter(one => one !== 'lock');
        // The first two steps are fixed, so that there is a text to cut with. From the third on,
        // `[step]` gives undefined and chance decides.
        const name = ['write', 'set a text'][step] ?? random.pick(others);
        done.push(name);
        await table[name](random);
        await arrived();
        await maker.mouse.point(CORNER);
      }
      const after = `after ${done.join(', ')}`;
      // A picture that is just being cut can't get its settings.
      await run(() => {
        if (QCanvasManager.canvas.bitmapMaskEditing) kvxStores.editor.exitCanvasAllEditing();
      });
      await run(() => {
        const { dataSource } = ext;
        for (const [i, element] of QCanvasManager.canvas.getInteractiveElements().entries()) {
          const { id, type, isFill } = element as any;
          // The value goes to the elements named here, so each is named alone and gets a power of
          // its own: 11, 12, 13 and so on. A power that gets lost on the way then shows in
          // `settingsOf`.
          dataSource.elements = [{ id, type, isFill }];
          dataSource.setProcessDataValues('power', 11 + i);
        }
      });
      const settings = await settingsOf(maker.project);
      // Another one may be running.
      await waitFor(() => run(() => kvxStores.project.projectSave()), `the file ${after}`);
      await run(() => kvxStores.editor.exitCanvasAllEditing());
      const drawn = await pictureOf(maker.project);
      await app.look(`round ${random.seed}`);

      const opened = await Maker.open(app, file);
      await expectSame(drawn, opened.project, `in the file ${after}`);
      expect(await settingsOf(opened.project), `in the file ${after}`).toEqual(settings);
      await bar.evaluate(tab => void HxApi.postMessageToMain('COMMON_VIEW:PrepareDeleteTab', tab), opened.id);

      // The tab bar has the keys for a moment after it was clicked.
      const hasKeys = ({ project }: Maker) => waitFor(() => project.evaluate(() => document.hasFocus()), 'the keys');
      await maker.show();
      await hasKeys(maker);
      await press('Control+a');
      await press('Control+c');
      await other.show();
      await hasKeys(other);
      // Emptied just before pasting: what the round before has left would count as different
      // pixels.
      await other.project.evaluate(() => void QCanvasManager.canvas.removeElements('all', true));
      await press('Control+v');
      await expectSame(drawn, other.project, `in another project ${after}`);
      expect(await settingsOf(other.project), `in another project ${after}`).toEqual(settings);
    });
  },
  limitOf(PATIENCE),
);
