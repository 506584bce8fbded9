// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { ErrorCode, TangentLineType } from '@/protocol/lead-lines';
import { linesOf } from './element-lines';
import { isWithin, type Ring } from './lead-line';
import { LeadLines } from './lead-line-service';

let canvas: QCanvas;
let lines: LeadLines;
beforeEach(() => {
  ({ canvas } = openCanvas());
  lines = new LeadLines(() => canvas, vi.fn());
});
afterEach(() => document.body.replaceChildren());

const draw = (dPath: string) => canvas.addPathToViewport(dPath, '#fe0002', '#fe0002')!.id;
const make = (ids: string[], tangentLineType: TangentLineType, length = 2) =>
  lines.generateAuto(ids, { tangentLineType, length });
const square: Ring = [
  { x: 10, y: 10 },
  { x: 50, y: 10 },
  { x: 50, y: 50 },
  { x: 10, y: 50 },
];
const path = 'M10 10H50V50H10Z';

it.each([
  ['inside', TangentLineType.INSIDE, path],
  ['outside', TangentLineType.OUTSIDE, path],
  ['outside a ring that runs the other way', TangentLineType.OUTSIDE, 'M10 10V50H50V10Z'],
])('runs into an outline from %s without a corner', async (_name, type, dPath) => {
  const part = draw(dPath);
  expect(await make([part], type)).toMatchObject({ code: 0 });
  const [line] = lines.drawnLines(part);
  const [start, before, end] = [line[0], line.at(-2)!, line.at(-1)!];
  expect(isWithin(square, start)).toBe(type === TangentLineType.INSIDE);
  // The end lies on an edge, and the last piece points along it.
  const isOnSide = [end.x, end.y].some(value => [10, 50].some(edge => Math.abs(value - edge) < 1e-6));
  expect(isOnSide).toBe(true);
  const along = Math.abs(Math.atan2(end.y - before.y, end.x - before.x)) % (Math.PI / 2);
  expect(Math.min(along, Math.PI / 2 - along)).toBeLessThan(0.12);
});

it('keeps clear of holes and neighbours, and says where nothing is free', async () => {
  const frame = draw(`${path}M11 11H49V49H11Z`);
  expect(await make([frame], TangentLineType.INSIDE, 1)).toMatchObject({ code: 0 });
  const tight = await make([frame], TangentLineType.INSIDE, 10);
  expect(tight.code).toBe(ErrorCode.HAS_FAIL_LINE);
  expect(tight.data).toHaveLength(2);
  expect(await lines.checkTangentLine({ displays: [{ id: frame }] })).toMatchObject([{ id: frame }]);
  expect(await lines.autoRepair([{ id: frame }])).toHaveLength(2);
  // They fit once they are shorter.
  await make([frame], TangentLineType.INSIDE, 4);
  expect(await lines.autoRepair([{ id: frame }])).toEqual([]);
  expect(await lines.checkTangentLine({ displays: [{ id: frame }] })).toEqual([]);
});

it('belongs to its element: copies, undo and moves take it along', async () => {
  const part = draw(path);
  canvas.updateInitLog();
  await make([part], TangentLineType.OUTSIDE);
  const [before] = lines.drawnLines(part);
  canvas.updateDisplayObjectsAttributes({ x: 110 }, { displayObjectsQuery: [part] });
  const [after] = lines.drawnLines(part);
  expect(after[0].x - before[0].x).toBeCloseTo(100);
  expect(canvas.getElementById(part)!.toJSON(canvas.viewport).customData).toBeTruthy();
  canvas.undo();
  canvas.undo();
  expect(linesOf(canvas.getElementById(part)!)).toEqual([]);
  canvas.redo();
  expect(lines.isExitTangentLine([part])).toBe(true);
});

it('refuses open lines', async () => {
  expect(await make([draw('M0 0L10 10')], TangentLineType.INSIDE)).toEqual({ code: ErrorCode.ALL_DISPLAY_UNCLOSED });
});
