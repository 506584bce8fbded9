import { EDIT_MODE, SUB_EDIT_MODE, VectorModel } from '@/canvas/enums';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import { loadPathKitOnPage } from '@/geometry/load-path-kit';
import { Random } from './random';

const SIZE = { width: 500, height: 400 };

const placeOf = (random: Random): [x: number, y: number] => [random.below(400), random.below(300)];

const RECORDS = [
  { type: 'RECT', radius: 3 },
  { type: 'CIRCLE', scale: { x: 0.01, y: 0.01 } },
  { type: 'PATH', dPath: 'M0 3C0 0 30 0 30 12C20 20 10 10 6 25C4 4 1 6 0 3Z' },
  { type: 'LINE' },
  { type: 'PATH', dPath: 'M0 0L40 0L0 30L40 30', stroke: { visible: true, width: 12, color: 0xff0000, alpha: 0.5 } },
];

async function open() {
  await loadPathKitOnPage();
  const renderer = await CanvasRenderer.create({ ...SIZE, resolution: 1 });
  const opened = openCanvas({ renderer });
  Object.assign(document.body.style, { margin: '0' });
  Object.assign(opened.canvas.view!.style, { width: `${SIZE.width}px`, height: `${SIZE.height}px` });
  opened.canvas.app.queueResize();
  return { renderer, ...opened };
}

function addElements(random: Random, canvas: QCanvas, count: number): void {
  const records = Array.from({ length: count }, (_, i) => {
    const [x, y] = placeOf(random);
    const print = i % 3 === 0 ? { viewType: 'print', fill: { visible: i % 2 === 0, color: 0x3366cc } } : {};
    const box = { width: 20 + random.below(50), height: 20 + random.below(40), scale: { x: 1, y: 1 } };
    return { id: `e${i}`, x, y, ...box, layerTag: '#00befe', layerColor: '#00befe', ...RECORDS[i % 5], ...print };
  });
  canvas.importDisplayJSON(records as never);
}

/** What the canvas shows, and what a likeness shows that is made anew from the scene. */
function comparePictures(renderer: CanvasRenderer, canvas: QCanvas) {
  const take = () => {
    renderer.renderNow();
    const copy = document.createElement('canvas');
    Object.assign(copy, SIZE);
    const context = copy.getContext('2d', { willReadFrequently: true })!;
    context.drawImage(renderer.view, 0, 0);
    return context.getImageData(0, 0, SIZE.width, SIZE.height).data;
  };
  const followed = take();
  renderer.release(canvas.app.stage);
  renderer.show(canvas.app.stage);
  const anew = take();
  let [different, drawn] = [0, 0];
  for (let i = 0; i < anew.length; i++) {
    if (Math.abs(anew[i] - followed[i]) > 40) different++;
    if (anew[i] < 100) drawn++;
  }
  return { different, drawn };
}

/** What a hand can do. */
function makeDeeds(
  { renderer, canvas, drag, move, send }: Awaited<ReturnType<typeof open>>,
  random: Random,
): Record<string, () => void> {
  const place = () => placeOf(random);
  const pen = () => canvas.updateEditMode(EDIT_MODE.PEN);
  return {
    drag: () => drag(place(), place(), place()),
    dragElement: () => {
      const element = random.pick(canvas.getInteractiveElements());
      if (element) drag([element.x + 1, element.y + 1], place(), place());
    },
    hover: () => move(...place()),
    press: () => send('pointerdown', ...place()),
    release: () => send('pointerup', ...place()),
    pen,
    penThenTool: () => {
      pen();
      move(...place());
      renderer.renderNow();
      move(...place());
      canvas.updateEditMode(EDIT_MODE.RECT);
    },
    drawRect: () => {
      canvas.updateEditMode(EDIT_MODE.RECT);
      drag(place(), place());
    },
    drawCircle: () => {
      canvas.updateEditMode(EDIT_MODE.CIRCLE);
      drag(place(), place());
    },
    select: () => canvas.updateEditMode(EDIT_MODE.SELECT),
    openNodes: () => {
      const element = canvas.selected[0];
      const options = { mode: VectorModel.EDITOR, display: element, willRecord: true };
      if (element?.type === 'PATH') canvas.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, options);
    },
    undo: () => canvas.undo(),
    undoTwice: () => {
      canvas.undo();
      canvas.undo();
    },
    redo: () => canvas.redo(),
    remove: () => canvas.removeSelected(),
    turn: () => canvas.transformer.rotateSelected(random.below(90)),
    zoom: () => canvas.setZoom(0.5 + random.next() * 4),
    all: () => canvas.selectAll(),
  };
}

/** Does many things by hand in a random order, and looks after each whether the picture is still true. */
async function playAtRandom(seed: number, steps: number) {
  const opened = await open();
  const { renderer, canvas } = opened;
  const random = new Random(seed);
  addElements(random, canvas, 30);
  canvas.updateInitLog();
  const deeds = makeDeeds(opened, random);
  const names = Object.keys(deeds);
  const done: string[] = [];
  const wrong: string[] = [];
  let mostDrawn = 0;
  for (let i = 0; i < steps && !wrong.length; i++) {
    const name = random.pick(names);
    done.push(name);
    try {
      deeds[name]();
    } catch (error) {
      wrong.push(`${name}: ${(error as Error).stack}`);
    }
    if (random.below(3)) renderer.renderNow();
    if (i % 8) continue;
    const { different, drawn } = comparePictures(renderer, canvas);
    mostDrawn = Math.max(mostDrawn, drawn);
    if (different) wrong.push(`${different} values differ after ${done.slice(-12).join()}`);
    await new Promise(resolve => setTimeout(resolve));
  }
  canvas.destroy();
  renderer.destroy();
  return { wrong, mostDrawn };
}

const tools = { playAtRandom };
export type GestureTools = typeof tools;
Object.assign(window, tools, { isReady: true });
