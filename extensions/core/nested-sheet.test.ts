// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeAll, expect, it, vi } from 'vitest';
import type { SceneElement } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { nestParts } from '@/compute/nesting/nest-parts';
import { useSmartComposingStore } from '@/library/tools/nesting/smart-composing-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { TangentLineType } from '@/protocol/lead-lines';
import { MACHINE_LIMITS } from '@/protocol/machine-commands';
import { PROCESSING_TYPE } from '@/protocol/processing';
import { loadPathKitForTests } from '../../tests/helpers/load-path-kit';
import { inRandomRounds, type Random } from '../../tests/helpers/random';
import type { JobSource } from './job-folder';
import { LeadLines } from './lead-lines/lead-line-service';
import type { Burn } from './testing/burnt-picture';
import { MACHINES, openProjectWithMachines, settle } from './testing/project-with-machines';
import { FLAT, type Step, writeJob } from './testing/write-job';

const { VECTOR_CUTTING } = PROCESSING_TYPE;

beforeAll(() => loadPathKitForTests());

type Box = { left: number; top: number; right: number; bottom: number };

/** How far within a box a place lies; below 0 outside. */
const depthIn = ({ left, top, right, bottom }: Box, x: number, y: number) =>
  Math.min(x - left, right - x, y - top, bottom - y);

const distanceTo = ({ fromX, fromY, x, y }: Burn, px: number, py: number) => {
  const [dx, dy] = [x - fromX, y - fromY];
  const square = dx * dx + dy * dy;
  const share = square ? Math.max(0, Math.min(1, ((px - fromX) * dx + (py - fromY) * dy) / square)) : 0;
  return Math.hypot(fromX + dx * share - px, fromY + dy * share - py);
};

/** Places around a box. */
function* walkAround({ left, top, right, bottom }: Box, step: number): Generator<[x: number, y: number]> {
  for (let x = left + step / 2; x < right; x += step) for (const y of [top, bottom]) yield [x, y];
  for (let y = top + step / 2; y < bottom; y += step) for (const x of [left, right]) yield [x, y];
}

/** Sizes that often fit beside each other; some parts have a hole that is an element of its own. */
const randomParts = (random: Random) => {
  const areEqual = random.chance(0.3);
  return Array.from({ length: areEqual ? 12 : 3 + random.below(6) }, (_, at) => {
    const [width, height] = areEqual ? [40, 30] : [20 + 10 * random.below(4), 20 + 10 * random.below(3)];
    const place = { x: 90 * (at % 4) + 5, y: 70 * Math.floor(at / 4) + 5 };
    const part = rectangle(`part${at}`, { ...place, width, height });
    const hole = { x: place.x + 6, y: place.y + 5, width: width - 12, height: height - 11 };
    return random.chance(0.4) ? [part, rectangle(`hole${at}`, hole)] : [part];
  }).flat();
};

const boxOf = (element: SceneElement, canvas: QCanvas): Box => {
  const { x, y, width, height } = canvas.getRealBoundsOf(element);
  return { left: x, top: y, right: x + width, bottom: y + height };
};

/** No burn leads through what stays of a part: beyond its outline, and without its hole. */
function checkUncut(boxes: ReadonlyMap<string, Box>, burns: readonly Step[]): void {
  for (const [id, part] of boxes) {
    if (id.startsWith('hole')) continue;
    const hole = boxes.get(id.replace('part', 'hole'));
    for (const { fromX, fromY, x, y, length } of burns)
      for (let way = 0; way <= 1; way += Math.min(1, 0.5 / length)) {
        const place = [fromX + (x - fromX) * way, fromY + (y - fromY) * way] as const;
        const depth = Math.min(depthIn(part, ...place), hole ? -depthIn(hole, ...place) : Infinity);
        expect(depth, `${id} is cut into at ${place.join()}`).toBeLessThan(0.02);
      }
  }
}

/** So much of an outline isn't cut. */
function lengthLeft(box: Box, burns: readonly Burn[], reach: number): number {
  const step = 0.05;
  const places = [...walkAround(box, step)];
  return step * places.filter(([x, y]) => !burns.some(burn => distanceTo(burn, x, y) < reach)).length;
}

it.each([MACHINES[0], MACHINES[2]])('cuts what was nested, with $extId as it comes', machine =>
  inRandomRounds({ rounds: 4 }, async random => {
    const project = await openProjectWithMachines();
    const { editor, forms, source, connector } = project;
    await project.changeMachine(machine);
    vi.stubGlobal('kvq', { execFxAlgorithmAction: async (_: number, request: any) => nestParts(request) });
    const canvas = editor.canvas!;
    const drawn = randomParts(random);
    const ids = drawn.map(({ id }) => id!);
    canvas.importDisplayJSON(drawn, { createNewID: false });
    canvas.selectSpecDisplays(ids);
    await settle();
    forms.elementDataHandler('processingType', VECTOR_CUTTING);
    const isHeld = random.chance();
    if (isHeld) forms.elementDataHandler('enableBreakPoint', true);
    await settle();

    const { area } = MACHINE_LIMITS[machine.extId];
    const nesting = useSmartComposingStore();
    nesting.followReach(area);
    expect(await nesting.startSmartComposing(ids, { ...nesting.config })).toMatchObject({ success: true });
    const leadLines = (connector.ext as unknown as { tangentLine?: LeadLines }).tangentLine;
    await leadLines?.generateAuto(ids, { tangentLineType: TangentLineType.OUTSIDE, length: 2 });
    const leadInsOf: JobSource['leadInsOf'] = (...cut) => leadLines?.linesToCut(...cut).lines ?? new Map();
    const piece = { ...FLAT, params: { ...FLAT.params, area: { x: 0, y: 0, ...area } }, leadInsOf };
    const { job } = await writeJob(canvas, source.getProcessingData(), { workpiece: piece });

    const burns = job.steps.filter(({ power }) => power > 0);
    const boxes = new Map(canvas.getInteractiveElements().map(element => [element.id, boxOf(element, canvas)]));
    checkUncut(boxes, burns);
    // A cut that has a width of its own lies beside the outline.
    const reach = (machine.extId === 'KM610' ? 0.15 / 2 : 0) + 0.02;
    // Four points of half a millimetre, but for their ends. Behind a lead line they may lie at corners, and hold less.
    const least = (leadLines ? 0.5 : 0.8) * 4 * (0.5 - 2 * reach);
    for (const [id, box] of boxes) {
      const held = lengthLeft(box, burns, reach);
      if (isHeld) expect(held, `${id} is held`).toBeGreaterThan(least);
      else expect(held, `${id} isn't cut out`).toBeLessThan(0.05);
    }
    project.close();
  }),
);

it('cuts into no copy that was laid beside a lead line later', async () => {
  const canvas = (await openEditor()).canvas!;
  const place = { x: 50, y: 50, width: 30, height: 20 };
  canvas.importDisplayJSON([rectangle('part', place)], { createNewID: false });
  const lines = new LeadLines(
    () => canvas,
    () => {},
  );
  await lines.generateAuto(['part'], { tangentLineType: TangentLineType.OUTSIDE, length: 5 });
  const part = canvas.getElementById('part')!.toJSON(canvas.viewport);
  const places = [-1, 0, 1].flatMap(column => [-1, 0, 1].map(row => ({ x: 50 + 31 * column, y: 50 + 21 * row })));
  canvas.importDisplayJSON(
    places.map(({ x, y }, at) => ({ ...part, id: `copy${at}`, x, y })),
    { createNewID: false },
  );
  canvas.removeDisplay(canvas.getElementById('part')!);
  const customize = { power: 50, speed: 100, repeat: 1 };
  const data = { [VECTOR_CUTTING]: { materialType: 'customize', planType: '', parameter: { customize } } };
  const record = { processingType: VECTOR_CUTTING, data };
  const records = Object.fromEntries(places.map((_, at) => [`copy${at}`, record]));
  let isAll = true;
  const leadInsOf: JobSource['leadInsOf'] = (...cut) => {
    const found = lines.linesToCut(...cut);
    isAll = found.isAll;
    return found.lines;
  };
  const { job } = await writeJob(canvas, records, { workpiece: { ...FLAT, leadInsOf } });
  expect(isAll).toBe(false);
  const burns = job.steps.filter(({ power }) => power > 0);
  const depths = places.flatMap(({ x, y }) =>
    burns.map(burn => depthIn({ left: x, top: y, right: x + 30, bottom: y + 20 }, burn.x, burn.y)),
  );
  expect(Math.max(...depths)).toBeLessThan(0.02);
  // Above the first row there is room.
  expect(Math.min(...burns.map(({ y }) => y))).toBeLessThan(28);
});
