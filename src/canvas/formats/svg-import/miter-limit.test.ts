import { expect, it } from 'vitest';
import { PathData } from '@/geometry/path-data';
import { fitMiterLimit } from './miter-limit';

const fit = (d: string) => fitMiterLimit(new PathData().addString(d), 4);

it('keeps the limit where no corner is near it', () => {
  expect(fit('M0 0H10V10H0z')).toBe(4);
});

it('leaves no doubt about corners just above or below the limit', () => {
  // The mitre of the first corner is 4.03 times as long as the line is wide.
  const above = fit('M40.6 11.9C41.6 26.0 22.3 51.3 52.1 45.3S18.3 24.9 50.2 26.8z');
  expect(above).toBeLessThan(3.8);
  expect(above).toBeGreaterThan(1.5);
  // 3.9 times: 29.7 degrees.
  expect(fit('M10 0H0L10 5.7')).toBeGreaterThan(4.3);
});

it('reads outlines with more corners than a function takes arguments', () => {
  expect(fit(`M0 0${'h1v1'.repeat(100_000)}`)).toBe(4);
});
