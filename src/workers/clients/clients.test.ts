/*
 * Runs the helpers for path operations, tracing and outlines against fake workers, each given a
 * function for every message it can answer. The answers are short texts, so the tests look at how
 * a helper splits, orders and combines its requests rather than at geometry. `FakeWorker.alive`
 * isn't tied to one test: a worker left running by an earlier test would also show in a later
 * check.
 */
import { expect, it, vi } from 'vitest';
import { FakeWorker, startFake } from '../fake-worker.test-helper';
import type { PathInfo } from '../path-boolean';
import { OutlineHelper } from './outline';
import { skPathBoolHelper } from './path-boolean';
import { PotraceHelper } from './tracing';

vi.spyOn(console, 'debug').mockImplementation(() => {});
vi.spyOn(console, 'error').mockImplementation(() => {});

/** Paths are sets of letters here, which makes every operation easy to check. */
const boolOp = async ({ op, pathInfos }: { op: string; pathInfos: PathInfo[] }) => {
  // Answers arrive on a later turn, as from a real worker, so a helper has to wait for them.
  await new Promise(resolve => setTimeout(resolve, 1));
  const sets = pathInfos.map(([path]) => [...(path as string)]);
  const [first = [], ...rest] = sets;
  // There's no entry for `reverse_difference`, and asking for it would throw. The helper must
  // therefore turn it into operations known here.
  const result = {
    union: () => [...new Set(sets.flat())],
    intersection: () => first.filter(letter => rest.every(set => set.includes(letter))),
    difference: () => first.filter(letter => !rest.flat().includes(letter)),
  }[op]!();
  // Sorted, so that the order in which chunks are combined doesn't show in the result.
  return { dPath: result.sort().join(''), fillRule: 'nonzero' };
};
const infos = (...paths: string[]): PathInfo[] => paths.map(path => [path, null, 'nonzero']);

// A difference cuts from the first path, a reverse difference from the last: `abcdefgh` without a
// to e leaves `fgh`, and x, which it doesn't contain, changes nothing. Splitting into chunks must
// keep that one path apart from those taken away.
it.each([
  ['union', ['ab', 'bc', 'd', 'e', 'f', 'g', 'h'], 'abcdefgh'],
  ['difference', ['abcdefgh', 'a', 'b', 'c', 'd', 'e', 'x'], 'fgh'],
  ['reverse_difference', ['a', 'b', 'c', 'd', 'e', 'x', 'abcdefgh'], 'fgh'],
  ['intersection', ['ab', 'ac', 'ad', 'b', 'e', 'f', 'g', 'h'], ''],
] as const)('combines many paths in chunks: %s', async (op, paths, dPath) => {
  const helper = new skPathBoolHelper(startFake({ boolOp }), 2);
  helper.init({ op, pathInfos: infos(...paths) }, () => {});
  await expect(helper.runTask()).resolves.toEqual({ dPath, fillRule: 'nonzero' });
  expect(helper.taskInfo.percent).toBe(100);
  // The same helper is used again after its first run, this time through the object that `bool`
  // returns.
  await expect(helper.bool({ op, pathInfos: infos(...paths) }).runTask()).resolves.toMatchObject({ dPath });
  expect(FakeWorker.alive).toBe(0);
});

it('settles a cancelled operation', async () => {
  // This operation never answers, so only the cancel can settle the run.
  const helper = new skPathBoolHelper(startFake({ boolOp: () => new Promise(() => {}) }), 2);
  const { runTask, cancelTask } = helper.bool({ op: 'union', pathInfos: infos(...'abcdefghijklmnop') });
  // The expectation is attached before the cancel, so the rejection is already handled when it
  // comes; awaiting it here would wait for ever.
  const run = expect(runTask()).rejects.toThrow('cancel');
  cancelTask();
  await run;
  expect(FakeWorker.alive).toBe(0);
});

it('traces each colour and tells a cancel from a failure', async () => {
  const imageDataToBitmap = () =>
    new Map([
      ['#f00', 'R'],
      ['#0f0', 'G'],
    ]);
  const findPath = (bitmap: string) =>
    bitmap === 'R' ? 'M0,0' : ['<svg><path fill="x" d="M1,1"/><path d="M9,9"/></svg>', '<svg><path d="M2,2"/></svg>'];
  const image = { data: new Uint8ClampedArray(4), width: 1, height: 1 };
  const helper = new PotraceHelper(startFake({ imageDataToBitmap, findPath }), startFake({}));
  // Of each SVG only the first path counts: the second colour gives `M1,1` and `M2,2`, but not
  // `M9,9`.
  await expect(helper.convertToSvgPath(image)).resolves.toBe('M0,0  M1,1 M2,2');
  await expect(helper.convertToSvgPath(image, { layeredByColor: true })).resolves.toHaveLength(2);
  await expect(helper.convertToSvgPath(image, {}, (_, cancel) => cancel())).resolves.toBe('cancel');
  // Workers that can answer nothing stand for a failure: the result is an empty text, whereas a
  // cancel gives `cancel`.
  await expect(new PotraceHelper(startFake({}), startFake({})).convertToSvgPath(image)).resolves.toBe('');
});

it('unites the outlines of pictures and shapes', async () => {
  const asked: [string, any][] = [];
  const answer = (type: string) => (data: unknown) => {
    // Answers are numbered by the order of the requests, so `M2` below can only be that of the
    // second, `getUniteResult`.
    asked.push([type, data]);
    return `M${asked.length}`;
  };
  const types = ['getRemoveSmallAreaSvg', 'genVectorCloseSvg', 'getUniteResult'];
  const helper = new OutlineHelper(startFake(Object.fromEntries(types.map(type => [type, answer(type)]))));
  const square = [
    { x: 0, y: 0 },
    { x: 1000, y: 0 },
    { x: 1000, y: 1000 },
  ];
  const outline = await helper.genOutline(2, undefined, {
    bitmapData: {
      bitmapShot: { width: 10, canvas: { width: 100 } },
      bitmapScale: 10,
      bounds: { x: 5, y: 6 },
      dPath: '',
      extendPoints: [square],
    },
    vectorData: { closePathPointsList: [square] },
  });
  expect(outline).toBe('M2');
  expect(asked.map(([type]) => type)).toEqual(['genVectorCloseSvg', 'getUniteResult']);
  // The points are scaled and then moved by the bounds: 1000 becomes 1, so (1000, 1000) ends at (5
  // + 1, 6 + 1), written `6,7`.
  expect(asked[1][1].svgList[0]).toContain('d="M5,6L6,6L6,7Z"');
  // Cancelling after the work is done must not throw.
  helper.cancelGeneral();
});
