// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { createTestCanvas, shapeRecord } from '@/canvas/q-canvas/testing/test-canvas';
import type { VectorPlugin } from '@/canvas/tools/vector/vector-plugin';
import type { PointLike } from '@/geometry/point';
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

it('begins within a hole that is an element of its own, and outside of a part that lies in it', async () => {
  const ids = [path, 'M15 15H45V45H15Z', 'M20 20H40V40H20Z', 'M60 10H70V20H60Z'].map(draw);
  const sides = () => ids.map(id => linesOf(canvas.getElementById(id)!).map(({ isInside }) => isInside)[0]);
  await make(ids, TangentLineType.OUTSIDE, 1);
  expect(sides()).toEqual([false, true, false, false]);
  // Who chooses the hole alone, and says where, gets it there.
  await make([ids[1]], TangentLineType.INSIDE, 1);
  expect(sides()).toEqual([false, true, false, false]);
  // What is only engraved around a part makes no hole of it.
  const cutter = new LeadLines(
    () => canvas,
    () => {},
    ({ id }) => id !== ids[0],
  );
  await cutter.generateAuto(ids, { tangentLineType: TangentLineType.OUTSIDE, length: 1 });
  expect(sides()).toEqual([false, false, true, false]);
});

it('cuts into no letter', async () => {
  const sheet = createTestCanvas();
  sheet.importDisplayJSON([shapeRecord('part', { x: 50, y: 50 })], { createNewID: false });
  const own = new LeadLines(() => sheet, vi.fn());
  const settings = { tangentLineType: TangentLineType.OUTSIDE, length: 5 };
  await own.generateAuto(['part'], settings);
  const leadIn = () => own.linesToCut(sheet.getInteractiveElements(), sheet);
  expect(leadIn()).toMatchObject({ isAll: true });
  const [[start]] = own.drawnLines('part');
  sheet.importDisplayJSON([shapeRecord('text', { type: 'TEXT', text: 'H', width: undefined, height: undefined })], {
    createNewID: false,
  });
  const letter = sheet.getElementById('text')!;
  const { x, y, width, height } = sheet.getDisplaysBounds([letter]);
  letter.position.set(letter.x + start.x - x - width / 2, letter.y + start.y - y - height / 2);
  expect(leadIn()).toMatchObject({ isAll: false });
  await own.generateAuto(['part'], settings);
  expect(leadIn()).toMatchObject({ isAll: true });
});

it('cuts into no part that is drawn line by line', async () => {
  const part = draw(path);
  await make([part], TangentLineType.OUTSIDE);
  const leadIn = () => lines.linesToCut(canvas.getInteractiveElements(), canvas);
  expect(leadIn()).toMatchObject({ isAll: true });
  const [[start, next]] = lines.drawnLines(part);
  const [x, y] = [(start.x + next.x) / 2, (start.y + next.y) / 2];
  draw(`M${x - 1} ${y - 1}L${x + 1} ${y + 1}`);
  draw(`M${x + 1} ${y - 1}L${x - 1} ${y + 1}`);
  expect(leadIn()).toMatchObject({ isAll: false });
  await make([part], TangentLineType.OUTSIDE);
  expect(leadIn()).toMatchObject({ isAll: true });
});

it.each([
  ['upper', path, { y: 0 }],
  ['lower', 'M50 50H10V10H50Z', { y: 260 }],
])('leaves the work area with no part that has been moved to its %s edge', async (_name, dPath, place) => {
  const own = new LeadLines(() => canvas, vi.fn(), undefined, { width: 400, height: 300 });
  const part = draw(dPath);
  await own.generateAuto([part], { tangentLineType: TangentLineType.OUTSIDE, length: 2 });
  const leadIn = () => own.linesToCut(canvas.getInteractiveElements(), canvas);
  expect(leadIn()).toMatchObject({ isAll: true });
  canvas.updateDisplayObjectsAttributes(place, { displayObjectsQuery: [part] });
  expect(leadIn()).toEqual({ lines: new Map([[part, []]]), isAll: false });
});

it('refuses open lines', async () => {
  expect(await make([draw('M0 0L10 10')], TangentLineType.INSIDE)).toEqual({ code: ErrorCode.ALL_DISPLAY_UNCLOSED });
});

describe('lead lines of a path with several outlines', () => {
  const hole = 'M20 20H30V30H20Z';
  const last = 'M40 40H46V46H40Z';
  let names: Record<string, string> = {};
  /** Each line by the outline that it was made for, and the one on which it ends. */
  const places = (id: string) => {
    const drawn = lines.drawnLines(id).map(line => {
      const { x, y } = line.at(-1)!;
      return x > 39 && x < 47 && y > 39 && y < 47 ? 'last' : x > 19 && x < 31 && y > 19 && y < 31 ? 'hole' : 'outer';
    });
    const element = canvas.getElementById(id);
    return element ? linesOf(element).map((line, i) => `${names[line.id]} ${drawn[i]}`) : [];
  };
  const [outer, inner, end] = ['outer outer', 'hole hole', 'last last'];
  const begin = async () => {
    const part = draw(path + hole + last);
    canvas.updateInitLog();
    await make([part], TangentLineType.OUTSIDE);
    const made = linesOf(canvas.getElementById(part)!);
    names = Object.fromEntries(['outer', 'hole', 'last'].map((name, i) => [made[i].id, name]));
    return part;
  };

  it.each([
    [
      'the contours of a compound path',
      (part: string) => {
        canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: part });
        const contours = canvas.getSelectionActiveTargets();
        canvas.selected = [contours[1]];
        canvas.removeSelected();
      },
    ],
    [
      'the nodes',
      (part: string) => {
        canvas.updateSubEditMode('VECTOR_EDITOR', { display: part });
        const { path: nodes, vectorOperator } = canvas.modeManager.curSubEditMode!.curPlugin as VectorPlugin;
        vectorOperator.select([...nodes.pointLinkList[1]].map(({ value }) => value.id));
        canvas.removeSelected();
      },
    ],
  ])('stay with their outlines when one is taken away among %s', async (_name, removeHole) => {
    const part = await begin();
    removeHole(part);
    canvas.finishCurMode();
    expect(places(part)).toEqual([outer, end]);
    const stored = canvas.exportCanvasJSON();
    let steps = 0;
    while (places(part).length < 3 || canvas.subEditMode) {
      canvas.undo();
      expect(++steps).toBeLessThan(9);
    }
    expect(places(part)).toEqual([outer, inner, end]);
    for (; steps; steps--) canvas.redo();
    expect(places(part)).toEqual([outer, end]);
    expect(canvas.exportCanvasJSON()).toEqual(stored);
  });

  it('go into a compound path with their parts, and out of it again', async () => {
    const ids = [path, hole, last].map(draw);
    canvas.updateInitLog();
    await make([ids[0], ids[2]], TangentLineType.OUTSIDE);
    const before = ids.flatMap(id => lines.drawnLines(id));
    const compound = canvas.makeCompoundPath(ids)!;
    const isSame = (drawn: PointLike[][]) =>
      drawn.forEach((line, i) =>
        line.forEach(({ x, y }, at) => {
          expect(x).toBeCloseTo(before[i][at].x, 3);
          expect(y).toBeCloseTo(before[i][at].y, 3);
        }),
      );
    expect(lines.drawnLines(compound.id)).toHaveLength(2);
    isSame(lines.drawnLines(compound.id));
    canvas.updateSelectedByIds([compound.id]);
    const parts = canvas.releaseCompoundPath();
    expect(parts.map(part => linesOf(part).length)).toEqual([1, 0, 1]);
    isSame(parts.flatMap(({ id }) => lines.drawnLines(id)));
  });

  it('follow an outline that is reshaped', async () => {
    const part = await begin();
    canvas.updateSubEditMode('VECTOR_EDITOR', { display: part });
    const { path: nodes, vectorOperator } = canvas.modeManager.curSubEditMode!.curPlugin as VectorPlugin;
    vectorOperator.select([[...nodes.pointLinkList[2]][0].value.id]);
    vectorOperator.translateDisplays({ deltaX: -1, deltaY: -1 });
    canvas.finishCurMode();
    expect(places(part)).toEqual([outer, inner, end]);
  });
});

it('begins in no neighbour, however densely parts lie, and nowhere where they lie all around', async () => {
  const ids = [0, 1, 2, 3, 4, 5, 6, 7, 8].map(at =>
    draw(`M${10 + 30 * (at % 3)} ${10 + 30 * Math.floor(at / 3)}h30v30h-30Z`),
  );
  expect((await make(ids, TangentLineType.OUTSIDE, 3)).code).toBe(ErrorCode.HAS_COM_EDGE_ELE);
  const drawn = ids.map(id => lines.drawnLines(id));
  expect(drawn.map(({ length }) => length)).toEqual([1, 1, 1, 1, 0, 1, 1, 1, 1]);
  for (const [{ x, y }] of drawn.flat()) expect(x < 10 || x > 100 || y < 10 || y > 100).toBe(true);
});
