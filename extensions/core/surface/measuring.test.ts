import { expect, it, vi } from 'vitest';
import type { MachineConnection } from '../connection';
import { areaAround, gridOver, isWithin } from './area';
import { SurfaceMeasuring } from './measuring';

const answering = (answer: (x: number, y: number) => unknown) =>
  new SurfaceMeasuring(
    () =>
      ({
        ask: async (_: string, place: string) => String(answer(...(place.split(' ').map(Number) as [number, number]))),
      }) as unknown as MachineConnection,
  );
const area = { x: 10, y: 20, width: 30, height: 20 };

it('covers the drawing and a little around it, but nothing beyond the bed', () => {
  expect(areaAround({ x: 2, y: 50, width: 100, height: 60 }, { width: 400, height: 112 })).toEqual({
    x: 0,
    y: 45,
    width: 107,
    height: 67,
  });
});

it('takes a drawing that lies at the edge of the bed', () => {
  const bed = { width: 400, height: 300 };
  const drawing = { x: -1e-13, y: 290.1, width: 400 + 2e-13, height: 9.9 + 1e-13 };
  const covers = (left: number) => isWithin({ ...drawing, left, top: drawing.y }, areaAround(drawing, bed));
  expect([drawing.x, -0.1].map(covers)).toEqual([true, false]);
});

it('measures a full grid without needless ways', async () => {
  const surface = await answering((x, y) => x + y).measure(area, 12);
  expect(surface!.points).toHaveLength(12);
  expect(surface!.points.slice(2, 6).map(({ x, y }) => [x, y])).toEqual([
    [30, 20],
    [40, 20],
    [40, 30],
    [30, 30],
  ]);
  expect(surface!.points.every(({ x, y, z }) => z === x + y)).toBe(true);
  expect(gridOver({ ...area, width: 0 }, 12).length).toBeGreaterThan(0);
});

it('takes no answer for a height that is none', async () => {
  const measuring = answering(() => 'error busy');
  await expect(measuring.measure(area, 10)).rejects.toThrow('busy');
  await expect(answering(() => '').measure(area, 10)).rejects.toThrow();
  expect(measuring.state.isBusy).toBe(false);
});

it('stops when it is told to', async () => {
  let asked = 0;
  const measuring = answering(() => {
    if (++asked === 3) measuring.stop();
    return 0;
  });
  expect(await measuring.measure(area, 5)).toBeUndefined();
  expect(asked).toBe(3);
  expect(measuring.state.isBusy).toBe(false);
});

it('gives each place its own height, also when it was stopped a moment ago', async () => {
  const asked: string[] = [];
  let hearers: ((height: string) => void)[] = [];
  // The head takes its way; whoever listens then hears the answer.
  const timer = setInterval(() => {
    const place = asked.shift();
    if (!place) return;
    const told = hearers;
    hearers = [];
    told.forEach(hear => hear(place.split(' ')[0]));
  }, 5);
  const ask = (_: string, place: string) =>
    new Promise<string>(hear => {
      asked.push(place);
      hearers.push(hear);
    });
  const measuring = new SurfaceMeasuring(() => ({ ask }) as unknown as MachineConnection);
  const first = measuring.measure(area, 10);
  await vi.waitFor(() => expect(measuring.state.progress).toBeGreaterThan(0.2));
  measuring.stop();
  const surface = await measuring.measure(area, 10);
  clearInterval(timer);
  expect(await first).toBeUndefined();
  expect(surface!.points.filter(({ x, z }) => x !== z)).toEqual([]);
});
