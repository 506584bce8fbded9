/*
 * Checks the scale that renderOffscreen settles on and the region it passes on; extract is a stub,
 * so nothing is really drawn.
 */
import { expect, it, vi } from 'vitest';
import { PathElement } from '../model/path-element';
import type { SceneNode } from '../scene';
import { renderOffscreen } from './offscreen';

const box = (x: number, y: number, size: number, record = {}) =>
  new PathElement(null, { dPath: `M0 0H${size}V${size}H0Z`, x, y, ...record });

it('draws one element alone, no larger than allowed and never empty', () => {
  const pixels = { getContext: () => ({ getImageData: () => 'pixels' }) } as unknown as HTMLCanvasElement;
  const extract = vi.fn((_node: SceneNode, _options: object) => pixels);
  const element = box(300, 300, 10, { visible: false });
  expect(renderOffscreen(element, extract, { scale: 2, padding: 4 }).scale).toBe(2);
  // Padding of 4 pixels at scale 2 is 2 units a side, hence -2 and 14; the element's place at 300
  // doesn't count.
  expect(extract.mock.calls[0][1]).toMatchObject({ region: { x: -2, y: -2, width: 14, height: 14 }, resolution: 2 });
  // A side of 10 at scale 100 would be 1000 pixels, so 500 halves the scale.
  expect(renderOffscreen(element, extract, { scale: 100, maxSize: 500 }).scale).toBe(50);
  expect(renderOffscreen(box(0, 0, 0.01), extract).scale).toBeCloseTo(100, 9);
  expect(element.visible).toBe(false);
});
