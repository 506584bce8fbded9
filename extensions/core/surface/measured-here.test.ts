import { expect, it, vi } from 'vitest';
import { digestOf, followJob, forgetMeasured, isMeasuredLast, noteJobOnMeasured, noteMeasured } from './measured-here';

it('takes only what a machine has measured last for the heights that it works on', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key), setItem: kept.set.bind(kept) });
  const surface = { points: [{ x: 0, y: 0, z: 7 }], area: { x: 10, y: 20, width: 30, height: 20 } };
  const next = { ...surface, points: [{ x: 0, y: 0, z: 8 }] };
  const [first, second] = await Promise.all([surface, next].map(digestOf));
  await noteMeasured(surface, 'one', '');
  expect(['one', 'other', ''].map(snCode => isMeasuredLast(first, snCode))).toEqual([true, false, true]);
  expect(isMeasuredLast(second, 'one')).toBe(false);
  await noteMeasured(next, 'one', 'before');
  expect([first, second].map(one => isMeasuredLast(one, 'one'))).toEqual([false, true]);

  // What is made of it leaves it there; another computer's job, or a night without power, may not.
  followJob('one', 'before');
  for (const refused of ['refused', 'refused again']) {
    noteJobOnMeasured('one', refused);
    followJob('one', 'before');
  }
  noteJobOnMeasured('one', 'own');
  followJob('one', 'own');
  followJob('other', 'theirs');
  expect(isMeasuredLast(second, 'one')).toBe(true);
  for (const job of ['theirs', '']) {
    await noteMeasured(next, 'one', 'own');
    followJob('one', job);
    expect(isMeasuredLast(second, 'one')).toBe(false);
  }
  await noteMeasured(next, 'one', 'own');
  forgetMeasured('one');
  expect(isMeasuredLast(second, 'one')).toBe(false);
  vi.unstubAllGlobals();
});
