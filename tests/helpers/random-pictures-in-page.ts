import { loadPathKitOnPage } from '../../src/geometry/load-path-kit';
import '@/canvas/model/factory';
import { loadSvgAsImage } from '@/canvas/model/images';
import type { BitmapElement } from '@/canvas/model/bitmap';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import { Random } from './random';

/** A laser's pictures, a printer's with fill and line around them, and those with white ink of their own. */
type Kind = 'laser' | 'print' | 'ink';
type Pixels = Uint8ClampedArray;

/** Millimetres, and pixels for each of them. */
const [WIDTH, HEIGHT, SCALE] = [200, 150, 2];
const [COLUMNS, ROWS] = [WIDTH * SCALE, HEIGHT * SCALE];
const STEPS = 14;
/** Pixels within areas that differ; edges may. */
const FEW = 20;

/** No two of its corners are alike, and one is empty: whatever is turned or mirrored shows. */
function drawPattern(width: number, height: number, hue: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d')!;
  for (const [x, y, turn] of [
    [0, 0, 0],
    [0.5, 0, 90],
    [0, 0.5, 180],
  ] as const) {
    context.fillStyle = `hsl(${hue + turn} 90% 50%)`;
    context.fillRect(x * width, y * height, width / 2, height / 2);
  }
  context.fillStyle = '#222';
  context.fillRect(0, 0, width / 5, height / 5);
  return canvas.toDataURL();
}

/** All of the ink wherever the pattern has a colour: then it lies below all that is printed. */
function drawInk(width: number, height: number) {
  const isEmpty = (i: number) => i % width >= width / 2 && Math.floor(i / width) >= height / 2;
  const text = Array.from({ length: width * height }, (_, i) => String.fromCharCode(isEmpty(i) ? 255 : 0)).join('');
  return { id: 'ink', value: [{ name: 'W1', data: `data:application/octet-stream;base64,${btoa(text)}` }] };
}

function onSheet(draw: (context: OffscreenCanvasRenderingContext2D) => void): Pixels {
  const context = new OffscreenCanvas(COLUMNS, ROWS).getContext('2d', { willReadFrequently: true })!;
  context.scale(SCALE, SCALE);
  draw(context);
  return context.getImageData(0, 0, COLUMNS, ROWS).data;
}

// ---- the same drawing in all of its forms

const seen = (canvas: QCanvas): Pixels =>
  onSheet(context => {
    const region = { x: 0, y: 0, width: WIDTH, height: HEIGHT };
    context.drawImage(
      canvas.app.extract(canvas.viewport.displayLayer, { region, resolution: SCALE }),
      0,
      0,
      WIDTH,
      HEIGHT,
    );
  });

async function burnt(canvas: QCanvas): Promise<Pixels> {
  const all = await canvas.getCanvasData({ excludeOutSide: false, clearSelected: false, vectorAsNoFill: true });
  const items = all.filter(({ imgData }) => imgData);
  items.sort((one, next) => one.zOrder! - next.zOrder!);
  return onSheet(context => {
    for (const { imgData, oWidth, oHeight, x, y, width, height } of items) {
      const picture = new OffscreenCanvas(oWidth!, oHeight!);
      picture.getContext('2d')!.putImageData(new ImageData(new Uint8ClampedArray(imgData!), oWidth!, oHeight), 0, 0);
      context.drawImage(picture, x!, y!, width!, height!);
    }
  });
}

async function printed(canvas: QCanvas, layer: 'canvas' | 'binaryCanvas' = 'canvas', isOwn = false): Promise<Pixels> {
  const binaryImg = { enabled: layer === 'binaryCanvas', ...(isOwn && { bitmapAreaType: 'spot-W1' as const }) };
  const print = (await canvas.exportPrintImg({ objShot: { scaleNum: 4 }, binaryImg }))!;
  return onSheet(context => context.drawImage(print[layer]!, print.x, print.y, print.width, print.height));
}

async function filed(canvas: QCanvas): Promise<Pixels> {
  const { data } = await canvas.exportSVGString();
  const [x, y, width, height] = /viewBox="([^"]+)"/.exec(data)![1].split(/[ ,]+/).map(Number);
  const image = await loadSvgAsImage(
    data.replace(/width="[^"]+"/, `width="${width * 4}"`).replace(/height="[^"]+"/, `height="${height * 4}"`),
  );
  URL.revokeObjectURL(image.src);
  return onSheet(context => context.drawImage(image, x, y, width, height));
}

async function openedAgain(canvas: QCanvas): Promise<Pixels> {
  const other = open(canvas.app.renderer as CanvasRenderer, canvas.configManager.displayConfig.viewType!);
  other.importCanvasProjectJSON(structuredClone(canvas.exportCanvasProjectJSON()));
  await settle(other);
  const pixels = seen(other);
  other.destroy();
  return pixels;
}

function countDifferent(one: Pixels, other: Pixels): number {
  const differs = new Uint8Array(COLUMNS * ROWS);
  for (let at = 0, i = 0; i < one.length; at++, i += 4) {
    const [alpha, otherAlpha] = [one[i + 3], other[i + 3]];
    const colours = [0, 1, 2].map(k => Math.abs(one[i + k] * alpha - other[i + k] * otherAlpha) / 255);
    differs[at] = Number(Math.max(Math.abs(alpha - otherAlpha), ...colours) > 40);
  }
  const around = [-2, -1, 0, 1, 2].flatMap(row => [-2, -1, 0, 1, 2].map(column => row * COLUMNS + column));
  return differs.reduce((sum, value, at) => sum + Number(value && around.every(by => differs[at + by])), 0);
}

// ---- what is done to it

function open(renderer: CanvasRenderer, viewType: string): QCanvas {
  const { canvas } = openCanvas({ renderer, viewportConfig: { worldWidth: WIDTH, worldHeight: HEIGHT } });
  canvas.updateDisplayConfig({ viewType });
  canvas.updateInitLog();
  return canvas;
}

type Bitmap = ReturnType<QCanvas['getInteractiveElements']>[number] & BitmapElement;
/** A mask that has come to lie beside its picture is an element of its own. */
const bitmapsOf = (canvas: QCanvas) =>
  canvas.getInteractiveElements().filter(({ type }) => type === 'BITMAP') as Bitmap[];

/** Outlines follow beside the page, after what they surround. */
async function settle(canvas: QCanvas): Promise<void> {
  for (let i = 0; i < 3; i++) {
    await Promise.all(bitmapsOf(canvas).map(bitmap => bitmap.whenReady()));
    await new Promise(resolve => setTimeout(resolve, 10));
  }
}

const makeSteps = (canvas: QCanvas, random: Random, kind: Kind) => {
  const choose = (): Bitmap => {
    const one = random.pick(bitmapsOf(canvas));
    canvas.executeSelect([one]);
    return one;
  };
  const change = (attributes: ElementRecord) => {
    choose();
    canvas.updateSelectedAttributes(attributes);
  };
  const makePaints = (): ElementRecord => ({
    stroke: {
      visible: random.chance(),
      color: 0x00ff00,
      width: random.between(2, 10),
      alignment: random.pick([0, 0.5, 1]),
    },
    fill: { visible: random.chance(), color: 0x0000ff, alpha: 0.5 },
  });
  const add = (): void => {
    const [originWidth, originHeight] = [300 + random.below(300), 300 + random.below(300)];
    const scale = random.between(20, 60) / originWidth;
    canvas.importDisplayJSON([
      {
        type: 'BITMAP',
        base64: drawPattern(originWidth, originHeight, random.below(360)),
        x: random.between(10, 120),
        y: random.between(10, 80),
        originWidth,
        originHeight,
        scale: { x: scale, y: scale * random.between(0.7, 1.5) },
        angle: random.chance() ? 0 : random.between(0, 360),
        skew: { x: random.chance(0.2) ? Math.PI : 0, y: 0 },
        ...(kind === 'print' && makePaints()),
        ...(kind === 'ink' && { extraChannels: drawInk(originWidth, originHeight) }),
      },
    ]);
  };
  const steps: Record<string, () => unknown> = {
    add,
    move: () => change({ x: random.between(0, 120), y: random.between(0, 90) }),
    size: () => change({ width: random.between(20, 70) }),
    turn: () => change({ angle: random.between(0, 360) }),
    flip: () => choose() && canvas.flipSelected({ flipX: random.chance(), flipY: true }),
    invert: () => change({ colorInverted: random.chance() }),
    filter: () => change({ filterList: random.pick([[], ['binary']]) }),
    async edit() {
      const before = seen(canvas);
      await canvas.saveImageProcess((await canvas.takePicture(choose().id))!);
      await settle(canvas);
      if (countDifferent(before, seen(canvas)) > FEW) throw new Error('Pixels that nobody has changed look different.');
    },
    async crop() {
      const { surface, place, id } = (await canvas.takePicture(choose().id))!;
      const [width, height] = [Math.ceil(surface.width * 0.6), Math.ceil(surface.height * 0.6)];
      const part = Object.assign(document.createElement('canvas'), { width, height });
      const [x, y] = [random.below(surface.width - width), random.below(surface.height - height)];
      part.getContext('2d')!.drawImage(surface, -x, -y);
      const [across, down] = [place.width / surface.width, place.height / surface.height];
      const corner = { x: place.x + x * across, y: place.y + y * down };
      await canvas.saveImageProcess({
        id,
        surface: part,
        place: { ...corner, width: width * across, height: height * down },
      });
    },
    mask() {
      const bitmap = choose();
      if (bitmap.mask) return;
      const { x, y, width, height } = canvas.getDisplaysBounds([bitmap]);
      const size = { x: x + width * 0.2, y: y + height * 0.2, width: width * 0.5, height: height * 0.6 };
      const shape = { id: 'mask', type: random.pick(['RECT', 'CIRCLE']), scale: { x: 1, y: 1 }, ...size };
      canvas.importDisplayJSON([shape], { needRecord: false });
      canvas.executeSelect(canvas.getViewportDisplayObjects([bitmap.id, 'mask']));
      canvas.selectedBuildAndStartEditMaskAction();
      canvas.endEditMaskAction();
    },
    paste: () => choose() && canvas.importCopyPasteData(structuredClone(canvas.exportSelectedJSON({ texture: true }))),
  };
  if (kind === 'print') steps.paint = () => change(makePaints());
  return steps;
};

/** Works on pictures and answers where two forms of the drawing differ; nothing when all of them agree. */
async function workOnPictures(seed: number, kind: Kind): Promise<string | undefined> {
  const random = new Random(seed);
  const canvas = open(await CanvasRenderer.create({ resolution: 1 }), kind === 'laser' ? 'laser' : 'print');
  const steps = makeSteps(canvas, random, kind);
  const done: string[] = [];
  const before = new Map<number, Pixels>();
  const { undoStack } = canvas.operationStack;
  const forms: Record<string, () => Promise<[Pixels, Pixels]>> = {
    print: async () => {
      // In haste, before outlines have followed.
      const print = await printed(canvas);
      await settle(canvas);
      return [seen(canvas), print];
    },
    file: async () => [seen(canvas), await filed(canvas)],
    'opened again': async () => [seen(canvas), await openedAgain(canvas)],
    ...(kind === 'laser' && { job: async () => [seen(canvas), await burnt(canvas)] }),
    ...(kind === 'ink' && {
      'white ink': async () => [await printed(canvas, 'binaryCanvas'), await printed(canvas, 'binaryCanvas', true)],
    }),
  };
  for (let step = 0; step < STEPS; step++) {
    const isUndone = undoStack.length > 1 && random.chance(0.25);
    const name = step === 0 ? 'add' : random.pick(Object.keys(steps));
    done.push(isUndone ? 'undo' : name);
    if (isUndone) canvas.undo();
    else await steps[name]();
    for (const [form, take] of Object.entries(forms))
      if (countDifferent(...(await take())) > FEW) return `${form} after ${done.join(', ')}`;
    const state = seen(canvas);
    const known = before.get(undoStack.length);
    if (isUndone && known && countDifferent(known, state) > FEW) return `undone: ${done.join(', ')}`;
    before.set(undoStack.length, state);
  }
  canvas.destroy();
  return undefined;
}

await loadPathKitOnPage();
Object.assign(window, { workOnPictures, isReady: true });
