/*
 * Checks how outlines are gathered and how the weld module handles its tasks, against a fake
 * boolean service. The tests settle each task by hand through `tasks`, so they decide when and in
 * which order the answers arrive. The list is emptied before each test of the module, so index 0
 * is that test's first call.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Matrix } from '@/geometry/matrix';
import { registerElementKind } from './kinds';
import { PathElement } from './path-element';
import { DIContainer, SKIA_BOOL_WORKER } from './services';
import { collectBoolPathInfos, WeldModule } from './weld';

// The module creates the united element by its kind, so the kind has to be registered before a
// union is built.
registerElementKind('PATH', record => new PathElement(null, record));
const path = (dPath: string, record = {}) => new PathElement(null, { dPath, ...record });

it('gives the boolean service outlines in the frame', () => {
  const display = path('M0 0L1 0', { x: 5, fillRule: 'evenodd' });
  // The element stands at x = 5 and the frame at x = 2, so the point at 0 comes out at 0 + 5 - 2 =
  // 3 and the point at 1 at 4.
  expect(collectBoolPathInfos([display], new Matrix(1, 0, 0, 1, 2, 0))).toEqual([
    [
      [
        [0, 3, 0],
        [1, 4, 0],
      ],
      undefined,
      'evenodd',
    ],
  ]);
});

describe('WeldModule', () => {
  const tasks: { resolve(dPath: string): void; reject(error: Error): void; cancelled: boolean }[] = [];
  class Service {
    bool() {
      const task = { resolve: (_: string) => {}, reject: (_: Error) => {}, cancelled: false };
      tasks.push(task);
      // The executor runs at once, so the real `resolve` and `reject` have replaced the
      // placeholders before `bool` returns.
      const promise = new Promise<{ dPath: string; fillRule: string }>((resolve, reject) => {
        task.resolve = dPath => resolve({ dPath, fillRule: 'nonzero' });
        task.reject = reject;
      });
      // Cancelling sets a flag and leaves the promise pending, so a replaced call has to be ended
      // by the module itself.
      return { runTask: () => promise, cancelTask: () => void (task.cancelled = true) };
    }
  }
  beforeEach(() => {
    tasks.length = 0;
    DIContainer.getInstance().register(SKIA_BOOL_WORKER, Service);
  });
  afterEach(() => vi.restoreAllMocks());

  it('keeps only the newest result, and every call ends', async () => {
    const weld = new WeldModule();
    const first = weld.weld([path('M0 0L1 1')], new Matrix());
    const second = weld.weld([path('M0 0L1 1')], new Matrix());
    // No await is needed before this: the second call cancels the first task before it first
    // waits.
    expect(tasks[0].cancelled).toBe(true);
    expect(weld.isWeldCompute).toBe(true);
    tasks[1].resolve('M0 0L9 9');
    // The first task never settles, so this line would hang if a replaced call were not released.
    await Promise.all([first, second]);
    expect(weld.weldSVG.map(({ dPath }) => dPath)).toEqual(['M0 0L9 9']);
    expect(weld.isWeldCompute).toBe(false);
    const [old] = weld.weldSVG;
    weld.clear();
    expect(old.destroyed).toBe(true);
  });

  it('keeps the old result when the service fails', async () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    const weld = new WeldModule();
    const done = weld.weld([path('M0 0L1 1')], new Matrix());
    tasks[0].resolve('M0 0L2 2');
    await done;
    // A new weld leaves the old result in place until its own union has been built, which a
    // rejected task prevents.
    const failed = weld.weld([path('M0 0L1 1')], new Matrix());
    tasks[1].reject(new Error('no memory'));
    await failed;
    expect(log).toHaveBeenCalledWith('weld error:', expect.any(Error));
    expect(weld.weldSVG).toHaveLength(1);
    expect(weld.isWeldCompute).toBe(false);
  });

  // Each row gives the z-orders and the index expected. In [1, 3, 1] the last is among the lowest
  // and wins; in [1, 1, 3] it is not, so the first of the lowest does. The name shows which
  // element was taken.
  it.each([
    [[3, 1, 1], 2],
    [[1, 3, 1], 2],
    [[1, 1, 3], 0],
  ])('takes the looks from the right one of %j', async (orders, expected) => {
    const weld = new WeldModule();
    const done = weld.weld(
      orders.map((zOrder, i) => path('M0 0L1 1', { zOrder, name: String(i) })),
      new Matrix(),
    );
    tasks[0].resolve('M0 0L2 2');
    await done;
    expect(weld.weldSVG[0].name).toBe(String(expected));
  });
});
