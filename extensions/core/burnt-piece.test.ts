import sharp from 'sharp';
import { beforeAll, expect, it, vi } from 'vitest';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { createTestCanvas } from '@/canvas/q-canvas/testing/test-canvas';
import { FontSource } from '@/fonts/types';
import type { JobElement } from '@/protocol/job-manifest';
import { bitmapModes, FRAMING_MODE, PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { timeShare } from '@/protocol/job-pace';
import { fontsOfPackages } from '../../tests/helpers/fonts-of-packages';
import { loadPathKitForTests } from '../../tests/helpers/load-path-kit';
import { inRandomRounds, type Random } from '../../tests/helpers/random';
import { laserValues } from './laser-settings';
import { beyond, drawBurns, drawSvg, emptyMask, SIZE, type Burn } from './testing/burnt-picture';
import { FLAT, type Step, type Workpiece, writeJob } from './testing/write-job';

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING } = PROCESSING_TYPE;
type Kind = typeof VECTOR_ENGRAVING | typeof FILL_VECTOR_ENGRAVING;
const FONTS = ['Great Vibes', 'Alex Brush', 'Pinyon Script', 'Lobster', 'Dancing Script', 'Lato'];
const style = { fontSubfamily: 'Regular', fontSource: FontSource.BUILD_IN, isUppercase: false };
const WORDS = ['Love', 'Anna', 'fifty', 'Bloom', 'Hello'];

beforeAll(async () => {
  await loadPathKitForTests();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const fonts = fontsOfPackages();
  await fonts.getGroupedFontList();
  for (const fontFamily of FONTS) {
    await fonts.preloadTextGlyphs({ ...style, fontFamily, text: WORDS.join('') });
  }
  TextGlyphs.measureText = request => fonts.getTextGlyphsSync(request);
});

const dome = (x: number, y: number) => 20 - ((x - 45) / 15) ** 2 - ((y - 35) / 12) ** 2;
const WORKPIECES: Record<string, (random: Random) => Workpiece> = {
  flat: () => FLAT,
  round: random => {
    const diameter = random.pick([30, 60, 85.5]);
    const files = { 'cylinder.json': { diameter } };
    const params = { cylJsonPath: 'cylinder.json' };
    return { params, files, funcName: 'genCylCurveGcodeSync', diameter, heightAt: () => diameter / 2 };
  },
  curved: () => {
    const places = (length: number) => Array.from({ length: length / 5 + 1 }, (_, at) => at * 5);
    const points = places(SIZE.width).flatMap(x => places(SIZE.height).map(y => ({ x, y, z: dome(x, y) })));
    const files = { 'surface.json': { points } };
    return { params: { surfacePath: 'surface.json' }, files, funcName: 'genCurveGcodeSync', heightAt: dome };
  },
};

const layer = { layerTag: '#00befe', layerColor: '#00befe' };

/** A file from outside may name its elements as no file could be called. */
const idOf = (at: number) => `e/${at}`;

/** Any shape, turned, mirrored and stretched. */
const randomShape = (random: Random, id: string) => {
  const place = {
    id,
    x: random.between(22, 55),
    y: random.between(18, 42),
    angle: random.pick([0, 0, 90, random.between(0, 360)]),
  };
  const scale = {
    x: random.pick([1, 1, -1]) * random.between(0.5, 1),
    y: random.pick([1, 1, -1]) * random.between(0.5, 1),
  };
  const base = { ...layer, ...place, isFill: true, scale };
  const size = { width: random.between(5, 18), height: random.between(4, 15) };
  const star = (count: number, skip: number) =>
    Array.from({ length: count }, (_, at) => {
      const angle = (2 * Math.PI * at * skip) / count;
      return `${at ? 'L' : 'M'}${(9 * Math.cos(angle)).toFixed(3)} ${(9 * Math.sin(angle)).toFixed(3)}`;
    }).join('') + 'Z';
  const fillRule = random.pick(['nonzero', 'evenodd', undefined]);
  return random.pick([
    () => ({ ...base, ...size, type: 'RECT' }),
    () => ({ ...base, ...size, type: 'CIRCLE' }),
    () => ({ ...base, type: 'PATH', fillRule, dPath: star(5, 2) }),
    () => ({ ...base, type: 'PATH', fillRule, dPath: star(7, 3) }),
    () => ({ ...base, type: 'PATH', fillRule, dPath: 'M0 0H12V10H0ZM3 3H9V7H3ZM4 -4C16 -8 20 14 2 12Z' }),
    () => ({ ...base, type: 'PATH', fillRule, dPath: 'M0 0C10 -9 12 9 20 2S-4 22 6 6A5 3 20 1 1 0 0Z' }),
    () => ({
      ...base,
      type: 'TEXT',
      text: random.pick(WORDS),
      style: { ...style, fontFamily: random.pick(FONTS), fontSize: random.between(20, 45), align: 'left' },
    }),
  ])();
};

const SETTINGS = {
  [VECTOR_ENGRAVING]: { power: 20, speed: 40 },
  [FILL_VECTOR_ENGRAVING]: { power: 60, speed: 120 },
};
const PHOTO = { power: 80, speed: 100 };

const svgOf = (canvas: QCanvas, ids: string[]) => {
  const objs = canvas
    .getInteractiveElements({ excludeHidden: true })
    .filter(({ id }: { id: string }) => ids.includes(id));
  return objs.length ? canvas.exportSVG({ objs }).data : '';
};

/** A black shape on white, with pixels of any size. */
const randomPhoto = async (random: Random) => {
  const [x, y, size] = [random.between(2, 60), random.between(2, 40), random.between(10, 25)];
  const shape = random.pick(['M0 0H10V10H0ZM3 3V7H7V3Z', 'M5 0A5 5 0 0 1 5 10A5 5 0 0 1 5 0Z', 'M0 0L10 2L8 10Z']);
  const bitmapMode = random.pick(bitmapModes).value;
  // Beside what is made smaller, greys fade out, and in some places the lightest grey is a dot.
  const keepsPixels = bitmapMode === 'grayscale' || bitmapMode === 'Bayer';
  const pixels = Math.round(size * (keepsPixels ? 10 : random.between(12, 40)));
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${pixels}" height="${pixels}" viewBox="0 0 10 10"><path d="${shape}"/></svg>`;
  const element: Partial<JobElement> = {
    type: 'Bitmap',
    filename: 'photo.png',
    layer_id: -1,
    power: PHOTO.power,
    speed: PHOTO.speed * 60,
    ...{ x, y, cWidth: size, cHeight: size, dpi: [254] },
    bitmapMode,
    // Whatever isn't white burns alike.
    powerMinMaxRange: [PHOTO.power, PHOTO.power],
    bitmapScanMode: random.pick(['toAndFro', 'oneWay']),
    scanDirection: random.pick(['topToBottom', 'bottomToTop']),
  };
  const png = await sharp(Buffer.from(picture)).flatten({ background: '#fff' }).threshold().png().toBuffer();
  return { element, png, svg: `<svg><path transform="translate(${x} ${y}) scale(${size / 10})" d="${shape}"/></svg>` };
};

const removeOutside = (canvas: QCanvas) => {
  for (const element of [...canvas.getInteractiveElements()]) {
    const { left, top, right, bottom } = canvas.getRealBoundsOf(element);
    if (left < 1 || top < 1 || right > SIZE.width - 1 || bottom > SIZE.height - 1) canvas.removeDisplay(element);
  }
};

const boundsOf = (steps: Burn[]) => {
  const [xs, ys] = [steps.flatMap(({ fromX, x }) => [fromX, x]), steps.flatMap(({ fromY, y }) => [fromY, y])];
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
};

type Written = Awaited<ReturnType<typeof writeJob>>;

async function checkAreas(burns: Burn[], svg: string): Promise<void> {
  const outer = await drawSvg(svg, { fill: '#000', stroke: '#000', width: 0.3 });
  expect(beyond(drawBurns(burns, 0.1, true), outer), 'beside areas').toBe('nothing');
  const inner = await drawSvg(svg, { fill: '#000', stroke: '#fff', width: 0.3 });
  expect(beyond(inner, drawBurns(burns, 0.16, true)), 'missing in areas').toBe('nothing');
}

async function checkLines(burns: Burn[], svg: string): Promise<void> {
  const around = await drawSvg(svg, { stroke: '#000', width: 0.3 });
  expect(beyond(drawBurns(burns, 0.1), around), 'beside lines').toBe('nothing');
  const thin = await drawSvg(svg, { stroke: '#000', width: 0.1 });
  expect(beyond(thin, drawBurns(burns, 0.3)), 'missing of lines').toBe('nothing');
}

/** Each power has a speed of its own here. */
function checkMoves(burns: Step[], { heightAt }: Workpiece): void {
  const speeds = new Map([...Object.values(SETTINGS), PHOTO].map(({ power, speed }) => [10 * power, speed]));
  for (const { power, speed, length, x, y, z } of burns) {
    const wanted = speeds.get(power);
    expect(wanted, `power ${power}`).toBeDefined();
    if (length > 0.2) expect(Math.abs(speed / wanted! - 1), 'speed').toBeLessThan(0.01);
    expect(Math.abs(z - heightAt(x, y)), 'height').toBeLessThan(0.1);
  }
}

function checkTimes({ result, seconds: total, clock }: Written['job']): void {
  expect(result.duration! / total, 'estimate').toBeGreaterThan(0.95);
  expect(result.duration! / total, 'estimate').toBeLessThan(1.05);
  for (const { progress, seconds } of clock) {
    const share = timeShare(progress, result.pace);
    expect(Math.abs(share - seconds / total), `time left at ${progress}`).toBeLessThan(0.05);
  }
}

function checkFraming({ steps }: Written['framing'], burns: Burn[], { heightAt }: Workpiece): void {
  // The machine's own corner is where the head comes from.
  const way = steps.filter(({ fromX, fromY }) => fromX || fromY);
  const [frame, piece] = [boundsOf(way), boundsOf(burns)];
  frame.forEach((side, at) => expect(Math.abs(side - piece[at]), 'framing').toBeLessThan(0.1));
  for (const { x, y, z } of way.slice(0, -1))
    expect(Math.abs(z - heightAt(x, y)), 'framing’s height').toBeLessThan(0.1);
}

it('engraves what the canvas shows, on any workpiece', async () => {
  await inRandomRounds({ rounds: 12 }, async random => {
    const name = random.pick(Object.keys(WORKPIECES));
    const workpiece = WORKPIECES[name](random);
    const canvas = createTestCanvas();
    const shapes = Array.from({ length: 1 + random.below(4) }, (_, at) => randomShape(random, idOf(at)));
    canvas.importDisplayJSON(shapes as never);
    removeOutside(canvas);
    if (!canvas.getInteractiveElements().length) return;
    if (shapes.length > 2 && random.chance()) canvas.createGroup([idOf(0), idOf(1)]);
    const [hidden, ...shown] = canvas.getInteractiveElements();
    if (shown.length && random.chance(0.3)) canvas.toggleVisibleStateByIds([hidden.id]);

    const kinds = shapes.map((): Kind => random.pick([VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING]));
    const repeat = 1 + random.below(2);
    const records = Object.fromEntries(
      shapes.map(({ id }, at) => {
        const customize = { ...laserValues[kinds[at]], ...SETTINGS[kinds[at]], repeat };
        return [id, { processingType: kinds[at], data: { [kinds[at]]: { parameter: { customize } } } }];
      }),
    );
    const photo = await randomPhoto(random);
    const framingSettings = { mode: random.pick([FRAMING_MODE.OUTLINE, undefined]) };
    const { job, framing } = await writeJob(canvas, records, { workpiece, framing: framingSettings, photo });

    const burns = job.steps.filter(({ power }) => power > 0);
    const burnsOf = ({ power }: { power: number }) => burns.filter(burn => burn.power === 10 * power);
    const drawnAs = (kind: Kind) => {
      const ids = shapes.filter((_, at) => kinds[at] === kind).map(({ id }) => id);
      return svgOf(canvas, ids);
    };
    await checkAreas(burnsOf(SETTINGS[FILL_VECTOR_ENGRAVING]), drawnAs(FILL_VECTOR_ENGRAVING));
    await checkAreas(burnsOf(PHOTO), photo.svg);
    await checkLines(burnsOf(SETTINGS[VECTOR_ENGRAVING]), drawnAs(VECTOR_ENGRAVING));
    checkMoves(burns, workpiece);
    checkTimes(job);
    checkFraming(framing, burns, workpiece);
  });
});

it('leaves alone what is to be ignored, also while its contours are edited', async () => {
  const canvas = createTestCanvas();
  const square = (id: string, x: number) => ({
    ...layer,
    id,
    type: 'PATH',
    dPath: 'M0 0H20V20H0ZM5 5H15V15H5Z',
    x,
    y: 9,
  });
  canvas.importDisplayJSON([square('a', 10), square('b', 50)], { createNewID: false });
  canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: 'a' });
  const customize = { ...laserValues[VECTOR_ENGRAVING], ...SETTINGS[VECTOR_ENGRAVING] };
  const record = { processingType: VECTOR_ENGRAVING, data: { [VECTOR_ENGRAVING]: { parameter: { customize } } } };
  const { job } = await writeJob(canvas, { a: { ...record, processIgnore: true }, b: record });
  expect(boundsOf(job.steps.filter(({ power }) => power > 0)).map(Math.round)).toEqual([50, 9, 70, 29]);
});

it('cuts each line of any shape, half the width of the cut beside it at most', async () => {
  await inRandomRounds({ rounds: 8 }, async random => {
    const canvas = createTestCanvas();
    const shapes = [randomShape(random, 'a'), randomShape(random, 'b')];
    canvas.importDisplayJSON(shapes as never);
    removeOutside(canvas);
    if (!canvas.getInteractiveElements().length) return;
    const kerfDistance = random.between(0.05, 0.25);
    const customize = { ...laserValues[VECTOR_CUTTING], enableKerf: true, kerfDistance, common_edge: random.chance() };
    const record = { processingType: VECTOR_CUTTING, data: { [VECTOR_CUTTING]: { parameter: { customize } } } };
    const { job } = await writeJob(canvas, { a: record, b: record }, { workpiece: WORKPIECES.flat(random) });
    const burns = job.steps.filter(({ power }) => power > 0);
    const svg = svgOf(canvas, ['a', 'b']);
    const around = await drawSvg(svg, { stroke: '#000', width: kerfDistance + 0.2 });
    expect(beyond(drawBurns(burns, 0.1), around), 'beside lines').toBe('nothing');
    // Into the sharpest corners the cut doesn't reach; letters have some that are sharper than any tolerance.
    const thin = await drawSvg(svg, { stroke: '#000', width: 0.1 });
    expect(beyond(thin, drawBurns(burns, 11 * kerfDistance + 0.1), 20), 'missing of lines').toBe('nothing');
  });
});

/** Parts in holes in parts, each an element of its own or with its hole in the same path. */
const randomParts = (random: Random) => {
  const parts: { id: string; dPath: string; x: number; y: number }[] = [];
  const outline = (width: number, height: number, inset: number) => {
    const [w, h] = [width - 2 * inset, height - 2 * inset];
    const way = random.below(2);
    const round = `M${inset} ${height / 2}a${w / 2} ${h / 2} 0 1 ${way} ${w} 0a${w / 2} ${h / 2} 0 1 ${way} ${-w} 0Z`;
    // Some programs lead an outline back to its beginning without saying that it is closed.
    const end = random.pick(['Z', `v${-h}`]);
    const straight = `M${inset + 0.1} ${inset + 0.1}h${w}v${h}h${-w}${end}`;
    const turned = `M${inset} ${inset}v${h}h${w}v${-h}Z`;
    // Within a round outline only a round one surely has room.
    return { round, straight: random.pick([straight, turned]) };
  };
  const add = (x: number, y: number, width: number, height: number, mustBeRound: boolean) => {
    if (width < 8 || height < 8) return;
    const isRound = mustBeRound || random.chance(0.3);
    const form = isRound ? 'round' : 'straight';
    const hasHole = random.chance(0.3);
    const dPath = outline(width, height, 0)[form] + (hasHole ? outline(width, height, 2)[form] : '');
    parts.push({ id: idOf(parts.length), dPath, x, y });
    const inset = hasHole ? 4 : 2;
    if (random.chance(0.8)) add(x + inset, y + inset, width - 2 * inset, height - 2 * inset, isRound);
  };
  // In places that no number hits exactly.
  for (const x of [4.1, 34.3])
    for (const y of [4.7, 36.2]) add(x, y, random.between(12, 28), random.between(12, 28), false);
  // Whoever is drawn first.
  return parts.sort(() => random.next() - 0.5);
};

it('cuts parts and holes that measure what was drawn', async () => {
  await inRandomRounds({ rounds: 5 }, async random => {
    const canvas = createTestCanvas();
    const parts = randomParts(random);
    canvas.importDisplayJSON(parts.map(part => ({ ...layer, ...part, type: 'PATH', fillRule: 'evenodd' })) as never);
    const kerfs = parts.map(() => random.pick([0, 0.2, random.between(0.3, 1.4)]));
    const records = Object.fromEntries(
      parts.map(({ id }, at) => {
        const kerf = { enableKerf: kerfs[at] > 0, kerfDistance: kerfs[at] || 1 };
        const customize = { ...laserValues[VECTOR_CUTTING], ...kerf, power: 10 + at, speed: 20 };
        return [id, { processingType: VECTOR_CUTTING, data: { [VECTOR_CUTTING]: { parameter: { customize } } } }];
      }),
    );
    const { job } = await writeJob(canvas, records, { workpiece: WORKPIECES.flat(random) });
    const stays = emptyMask();
    for (const { id } of parts)
      (await drawSvg(svgOf(canvas, [id]), { fill: '#000' })).forEach((on, at) => (stays[at] ^= on));
    const falls = stays.map(on => 1 - on);
    for (const [at, { id }] of parts.entries()) {
      const kerf = kerfs[at];
      const own = job.steps.filter(({ power }) => power === 100 + 10 * at);
      const lines = await drawSvg(svgOf(canvas, [id]), { stroke: '#000', width: 0.1 });
      if (kerf) expect(beyond(drawBurns(own, kerf - 0.1), falls), `${id} loses some`).toBe('nothing');
      expect(beyond(lines, drawBurns(own, kerf * 1.5 + 0.2)), `${id} isn’t cut`).toBe('nothing');
    }
  });
});

it.each(Object.keys(WORKPIECES))(
  'engraves areas once where they overlap, and no lines that enclose none: %s',
  async name => {
    const canvas = createTestCanvas();
    const shapes = [
      { ...layer, id: 'area', type: 'RECT', x: 30, y: 20, width: 10, height: 8 },
      { ...layer, id: 'over', type: 'RECT', x: 36, y: 23, width: 10, height: 8 },
      { ...layer, id: 'level', type: 'LINE', x: 30, y: 35, endPoint: { x: 12, y: 0 } },
      { ...layer, id: 'upright', type: 'PATH', x: 50, y: 20, dPath: 'M0 0V9' },
    ];
    canvas.importDisplayJSON(shapes.map(shape => ({ ...shape, isFill: true })) as never);
    const kind = FILL_VECTOR_ENGRAVING;
    const record = { processingType: kind, data: { [kind]: { parameter: { customize: laserValues[kind] } } } };
    const workpiece = WORKPIECES[name]({ pick: ([first]: unknown[]) => first } as Random);
    const { job } = await writeJob(canvas, Object.fromEntries(shapes.map(({ id }) => [id, record])), { workpiece });
    const burns = job.steps.filter(({ power }) => power > 0);
    expect(boundsOf(burns).map(Math.round)).toEqual([30, 20, 46, 31]);
    const length = burns.reduce((sum, { fromX, x }) => sum + Math.abs(x - fromX), 0);
    const [pitch, area] = [0.1, 2 * 10 * 8 - 4 * 5];
    expect(Math.abs(length * pitch - area)).toBeLessThan(2);
  },
);

it('burns no colour plates one over the other', async () => {
  const canvas = createTestCanvas();
  const plates = ['#00ffff', '#ff00ff'].map((color, at) => ({ id: `${at}`, layerTag: color, layerColor: color }));
  canvas.importDisplayJSON(plates.map(plate => ({ ...plate, type: 'RECT', width: 9, height: 9 })) as never);
  const kind = FILL_VECTOR_ENGRAVING;
  const record = { processingType: kind, data: { [kind]: { parameter: { customize: laserValues[kind] } } } };
  const write = () => writeJob(canvas, { 0: record, 1: record }, { mode: PROCESSING_MODE.SCREEN_PRINT });
  await expect(write()).rejects.toThrow('ext.one_layer');
  canvas.getElementById('1')!.visible = false;
  await expect(write()).resolves.toBeDefined();
});
