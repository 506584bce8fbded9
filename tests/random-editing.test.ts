import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame, KeyInput } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { type App, waitFor } from './app';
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

const run = <T>(code: string) => maker.project.evaluate(code) as Promise<T>;
const CANVAS = 'globalThis.QCanvasManager.canvas';

async function press(keys: string): Promise<void> {
  const { keyboard } = app.page;
  const all = keys.split('+') as KeyInput[];
  for (const key of all.slice(0, -1)) await keyboard.down(key);
  await keyboard.press(all.at(-1)!);
  for (const key of all.slice(0, -1).reverse()) await keyboard.up(key);
}
async function drag(random: Random): Promise<void> {
  const x = random.between(SHEET.left, SHEET.right - 120);
  const y = random.between(SHEET.top, SHEET.bottom - 120);
  await maker.mouse.drag([x, y], [x + random.between(40, 120), y + random.between(40, 120)]);
}

/** The drawing as it is stored, from the back to the front. A text's letters are made anew each time. */
const records = () =>
  run<Record<string, unknown>[]>(`${CANVAS}.getMultiDisplayJSON('all')
    .map(({ charJSONs, ...record }) => record)
    .sort((one, other) => one.zOrder - other.zOrder)`);

/** What the canvas holds, and what the panels say of it. */
const compare = () =>
  run<{ canvas: object; panels: object }>(`(() => {
    const canvas = ${CANVAS};
    const elements = [...canvas.getInteractiveElements()].sort((one, other) => other.zOrder - one.zOrder);
    const keyOf = ({ id, groupTag }) => (groupTag.startsWith('g-') ? groupTag : id);
    const keys = [...new Set(elements.map(keyOf))];
    const rows = [...document.querySelectorAll('.object-item')];
    const shown = one => one.getClientRects().length > 0;
    const { minX, minY, maxX, maxY } = canvas.transformer.worldGroupBounds;
    const isSelected = canvas.selected.length > 0;
    // What is being typed isn't the canvas's yet.
    const hasFrame = isSelected && !document.activeElement.closest('.transform-section');
    const field = name => {
      const input = document.querySelector('.transform-section [aria-label="' + name + '"]');
      return input && !input.closest('[inert]') && shown(input) ? Math.round(parseFloat(input.value) * 10) : undefined;
    };
    const tenths = value => Math.round(Math.round(value * 100) / 10);
    const locks = Object.fromEntries(elements.map(one => [one.id, !one.enableTransform]));
    return {
      canvas: {
        objects: keys,
        layers: [...new Set(elements.map(({ layerTag }) => layerTag))].sort(),
        frame: hasFrame ? [minX, minY, maxX - minX, maxY - minY].map(tenths) : [],
        isFree: !isSelected || canvas.isEnableTransform(),
      },
      panels: {
        objects: rows.map(row => row.dataset.key).filter(key => keys.includes(key) || !elements.some(({ id }) => id === key)),
        layers: [...document.querySelectorAll('[data-layer]')].map(row => row.dataset.layer).sort(),
        frame: hasFrame ? ['X', 'Y', 'W', 'H'].map(field) : [],
        isFree: !isSelected || !document.querySelector('.transform-section [aria-label="X"]')?.disabled,
      },
    };
  })()`);

/** Panels follow a moment later. */
async function expectTruth(after: string): Promise<void> {
  const isNear = (one: unknown, other: unknown) =>
    JSON.stringify(one) === JSON.stringify(other) ||
    (Array.isArray(one) &&
      Array.isArray(other) &&
      one.length === other.length &&
      one.every((value, i) => Math.abs((value as number) - (other[i] as number)) <= 1));
  const isTrue = async () => {
    const { canvas, panels } = await compare();
    return Object.entries(canvas).every(([key, value]) => isNear(value, (panels as Record<string, unknown>)[key]));
  };
  await waitFor(isTrue, after, 8000).catch(async () => {
    const { canvas, panels } = await compare();
    expect({ after, ...panels }).toEqual({ after, ...canvas });
  });
}

const steps: Record<string, (random: Random) => Promise<unknown>> = {
  async draw(random) {
    await press(random.pick(['r', 'c', 'l']));
    await drag(random);
  },
  async 'select all'() {
    await press('Control+a');
  },
  async 'select a row'(random) {
    const rows = await run<string[]>(`[...document.querySelectorAll('.object-item')].map(row => row.dataset.key)`);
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
    const isFree = `document.querySelector('.transform-section [aria-label="${name}"]')?.disabled === false`;
    if (!(await run<boolean>(isFree))) return;
    if (!(await maker.clickIfThere(`.transform-section [aria-label="${name}"]`))) return;
    await press('Control+a');
    await app.page.keyboard.type(String(10 + random.below(80)));
    await press(random.pick(['Enter', 'Tab']));
  },
  undo: async () => (await history()).applied > beginning && press('Control+z'),
  redo: () => press('Control+Shift+z'),
};

const STORES = `[...document.getElementById('app').__vue_app__.config.globalProperties.$pinia._s.values()]`;
/** How many steps are applied, and how many there are. */
const history = () =>
  run<{ applied: number; all: number }>(`(() => {
    const { operationStack, stackPointer } = ${STORES}.find(store => store.historyManager).historyManager;
    return { applied: stackPointer, all: operationStack.length };
  })()`);
/** What is pasted or imported is on its way for a moment. */
const arrived = () =>
  waitFor(
    () =>
      run<boolean>(`(async () => {
        const [editor, imports] = ['changesEnd', 'materialLoading'].map(name => ${STORES}.find(store => name in store));
        await editor.changesEnd();
        return !editor.isCopying() && !imports.materialLoading;
      })()`),
    'what was pasted or imported',
  );
async function stepTo(wanted: number): Promise<void> {
  for (let { applied } = await history(); applied !== wanted; { applied } = await history()) {
    const before = applied;
    await press(applied > wanted ? 'Control+z' : 'Control+Shift+z');
    await waitFor(async () => (await history()).applied !== before, `step ${before}, on the way to ${wanted}`);
  }
}
/** As far as it goes. A step counts as made while it still changes the drawing: one more, of which there is none, waits. */
async function redoAll(): Promise<void> {
  await stepTo((await history()).all);
  await run(`${STORES}.find(store => store.historyManager).historyManager.redo().then(() => undefined)`);
}

it(
  'lists what is drawn after each step, and undo leads back to the very records of the beginning',
  () =>
    inRandomRounds({ rounds: 1 }, async random => {
      await run(`(async () => {
        const canvas = ${CANVAS};
        canvas.removeElements('all', true);
        const square = (id, x, layerTag) => ({
          id, type: 'RECT', x, y: 60, width: 40, height: 30, scale: { x: 1, y: 1 }, layerTag, layerColor: layerTag,
        });
        canvas.importDisplayJSON([square('a${random.seed}', 80, '#00befe'), square('b${random.seed}', 160, '#fe0002')]);
        canvas.clearSelected();
      })()`);
      if (!(await run(`document.getElementById('leftSidePanel').offsetWidth`))) await maker.click('#layer-object');
      await maker.mouse.point(CORNER);
      await expectTruth('the beginning');
      const start = await records();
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
  while (await run(`Boolean(${CANVAS}.bitmapMaskEditing ?? ${CANVAS}.subEditMode)`));
  return run(`(() => {
    const canvas = ${CANVAS};
    const all = canvas.getInteractiveElements();
    const chosen = ${JSON.stringify(kinds)}.flatMap(kind => {
      const those = all.filter(one => one.enableTransform && (kind === 'masked' ? one.mask : kind.includes(one.type) && !one.mask));
      return those[Math.floor(${random.next()} * those.length)] ?? [];
    });
    if (chosen.length < ${kinds.length}) return undefined;
    canvas.selectSpecDisplays(chosen.map(({ id }) => id));
    const { left, top } = canvas.app.view.getBoundingClientRect();
    const { x, y, width, height } = chosen.at(-1).getBounds();
    return [left + x + width / 2, top + y + height / 2];
  })()`);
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
    const style = { fontSize: 30, letterSpacing: 3, ...more };
    await run(`kvxStores.editor.updateDisplayAttr({ style: ${JSON.stringify(style)} })`);
  },
  async 'cut a picture'(random) {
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
  if (random.chance()) await maker.mouse.drag([x, y], [x + random.between(-30, 30), y + random.between(-20, 20)]);
  if (random.chance(0.3)) await steps['type a value'](random);
  await press(random.pick(ends));
}

/** What is seen of the sheet, two pixels for each millimetre. */
async function pictureOf(project: Frame): Promise<Buffer> {
  const address = (await project.evaluate(`(async () => {
    const canvas = ${CANVAS};
    const all = canvas.getInteractiveElements();
    for (const element of all) await element.whenReady?.();
    const shot = await canvas.getDisplaysShot(all, { x: 0, y: 0, width: 300, height: 250 }, 2);
    return shot.canvas.toDataURL();
  })()`)) as string;
  return Buffer.from(address.split(',')[1], 'base64');
}

/** How many pixels tell one picture from another: the edge of a line may fall a little differently. */
async function countDifferent(...pictures: Buffer[]): Promise<number> {
  const read = (picture: Buffer) => sharp(picture).flatten({ background: '#fff' }).raw().toBuffer();
  const [one, other] = await Promise.all(pictures.map(read));
  let count = 0;
  for (let i = 0; i < one.length; i += 3)
    if ([0, 1, 2].some(channel => Math.abs(one[i + channel] - other[i + channel]) > 128)) count++;
  return count;
}

async function expectSame(drawn: Buffer, project: Frame, where: string): Promise<void> {
  let last!: Buffer;
  const isSame = async () => (await countDifferent(drawn, (last = await pictureOf(project)))) < 20;
  await waitFor(isSame, `the same picture ${where}`, 15_000).catch(async error => {
    if (process.env.LOOK)
      for (const [name, picture] of Object.entries({ drawn, last }))
        writeFileSync(`${process.env.LOOK}/${name}.png`, picture);
    throw new Error(`${error.message} ${await countDifferent(drawn, last)} pixels differ.`);
  });
}

/** How each element is processed, whatever its id is there. */
const settingsOf = (project: Frame) =>
  project.evaluate(`(() => {
    const records = ext.dataSource.getProcessingData();
    return ${CANVAS}.getInteractiveElements().map(({ id, type }) => {
      const { processingType, data } = records[id] ?? { data: {} };
      return [type, processingType, data[processingType]?.parameter.customize.power].join(' ');
    }).sort();
  })()`) as Promise<string[]>;

it(
  'looks and is processed the same when it was saved and opened, and in another project',
  async () => {
    const stripes = Array.from({ length: 12 }, (_, i) => `<rect x="${i * 100}" width="50" height="900" fill="#246"/>`);
    const photo = await sharp(
      Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="900">
      <rect width="1200" height="900" fill="#fc8"/>${stripes.join('')}</svg>`),
    )
      .png()
      .toBuffer();
    const other = await Maker.begin(app);
    const home = await app.view('home');
    const bar = await app.view('common');
    await inRandomRounds({ rounds: 1 }, async random => {
      await maker.show();
      const file = join(folder, `plan ${random.seed}.kvx`);
      writeFileSync(file, '');
      await run(`(async () => {
        const canvas = ${CANVAS};
        canvas.finishCurMode();
        canvas.removeElements('all', true);
        const base = { layerTag: '#00befe', layerColor: '#00befe', scale: { x: 1, y: 1 } };
        const picture = { type: 'BITMAP', originWidth: 1200, originHeight: 900, width: 80, height: 60, scale: { x: 1 / 15, y: 1 / 15 } };
        const base64 = 'data:image/png;base64,${photo.toString('base64')}';
        canvas.importDisplayJSON([
          { ...base, ...picture, id: 'p${random.seed}', x: 90, y: 60, base64 },
          { ...base, ...picture, id: 'q${random.seed}', x: 180, y: 90, base64, colorInverted: true },
          { ...base, id: 'r${random.seed}', type: 'RECT', x: 110, y: 80, width: 40, height: 30 },
        ]);
        canvas.clearSelected();
        kvxStores.project.updatePath(${JSON.stringify(file)});
      })()`);
      beginning = (await history()).applied;
      const done: string[] = [];
      for (let step = 0; step < CUTTING_STEPS; step++) {
        const table = step < 2 || random.chance(0.6) ? cuttingSteps : steps;
        // What is locked isn't copied with all others.
        const others = Object.keys(table).filter(one => one !== 'lock');
        const name = ['write', 'set a text'][step] ?? random.pick(others);
        done.push(name);
        await table[name](random);
        await arrived();
        await maker.mouse.point(CORNER);
      }
      const after = `after ${done.join(', ')}`;
      // A picture that is just being cut can't get its settings.
      await run(`void (${CANVAS}.bitmapMaskEditing && kvxStores.editor.exitCanvasAllEditing())`);
      await run(`(() => {
        const { dataSource } = ext;
        ${CANVAS}.getInteractiveElements().forEach(({ id, type, isFill }, i) => {
          dataSource.elements = [{ id, type, isFill }];
          dataSource.setProcessDataValues('power', 11 + i);
        });
      })()`);
      const settings = await settingsOf(maker.project);
      // Another one may be running.
      await waitFor(() => run(`kvxStores.project.projectSave()`), `the file ${after}`);
      await run(`kvxStores.editor.exitCanvasAllEditing()`);
      const drawn = await pictureOf(maker.project);
      await app.look(`round ${random.seed}`);

      const known = new Set(app.projects().map(frame => frame.url()));
      await home.evaluate(
        path =>
          HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', {
            serializedUrl: JSON.stringify({ path, name: 'plan.kvx' }),
            type: 'local',
            addNewTab: true,
          }),
        file,
      );
      const opened = await Maker.of(app, known);
      await expectSame(drawn, opened.project, `in the file ${after}`);
      expect(await settingsOf(opened.project), `in the file ${after}`).toEqual(settings);
      const id = new URL(opened.project.url()).hostname.split('.')[0].slice(2);
      await bar.evaluate(tab => void HxApi.postMessageToMain('COMMON_VIEW:PrepareDeleteTab', tab), id);

      // The tab bar has the keys for a moment after it was clicked.
      const hasKeys = ({ project }: Maker) => waitFor(() => project.evaluate(() => document.hasFocus()), 'the keys');
      await maker.show();
      await hasKeys(maker);
      await press('Control+a');
      await press('Control+c');
      await other.show();
      await hasKeys(other);
      await other.project.evaluate(`void ${CANVAS}.removeElements('all', true)`);
      await press('Control+v');
      await expectSame(drawn, other.project, `in another project ${after}`);
      expect(await settingsOf(other.project), `in another project ${after}`).toEqual(settings);
    });
  },
  limitOf(PATIENCE),
);
