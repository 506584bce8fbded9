import { describe, expect, it, vi } from 'vitest';
import { computeScanlineSpans } from '@/geometry/scanline-spans';
import { groupOverlappingIntervals } from '@/geometry/overlapping-intervals';
import { SceneNode } from '../scene';
import {
  calcObjsBounds,
  flipDisplays,
  getAlignOffset,
  getDisplayGroupRects,
  parseAnchor,
  scaleDisplays,
} from './element-set';
import { getOpaquePixelBounds, readStoredJSON } from './image-routines';
import { PathElement } from './path-element';

const at = (x: number, y: number) => ({ x, y });
const path = (dPath: string, record = {}) => new PathElement(null, { dPath, ...record });

describe('sets of elements', () => {
  it('measures them in any frame and skips what has no extent', () => {
    const viewport = new SceneNode();
    viewport.scale.set(3);
    const square = viewport.addChild(path('M0 0H10V10H0Z'));
    const empty = viewport.addChild(path(''));
    expect(calcObjsBounds([square, empty], { relativeObj: viewport })).toMatchObject({ minX: 0, maxX: 10 });
    expect(calcObjsBounds([square])).toMatchObject({ maxX: 30 });
    expect(calcObjsBounds([empty]).isEmpty()).toBe(true);
  });

  it('gives each group one rectangle of a least height', () => {
    const viewport = new SceneNode();
    const displays = [
      path('M0 5H10V6H0Z', { groupTag: 'g-a' }),
      path('M20 0H30V30H20Z'),
      path('M50 5H60', { groupTag: 'g-a' }),
    ].map(display => viewport.addChild(display));
    const canvas = { viewport, getViewportDisplayObjects: () => displays };
    expect(getDisplayGroupRects(canvas)).toMatchObject([
      { x: 0, y: 4.5, width: 60, height: 2 },
      { x: 20, y: 0, width: 10, height: 30 },
    ]);
    expect(getDisplayGroupRects(canvas, { useGroupBounds: false })).toHaveLength(3);
  });

  it('scales and mirrors about an anchor', () => {
    const displays = [path('M0 0H10V10H0Z'), path('M20 0H30V10H20Z')];
    scaleDisplays(displays, { scale: at(2, 1), anchor: 'right-top' });
    expect(calcObjsBounds(displays)).toMatchObject({ minX: -30, maxX: 30, maxY: 10 });
    flipDisplays(displays, { flipX: true });
    expect(displays[0].getBounds().x).toBeCloseTo(10, 9);
    expect(displays[1].getBounds().x).toBeCloseTo(-30, 9);
  });

  it('reads anchors', () => {
    expect(parseAnchor('center-bottom')).toEqual(at(0.5, 1));
    expect(parseAnchor('middle-top')).toEqual(at(0, 0));
    const rect = { x: 0, y: 0, width: 10, height: 10 };
    const targetRect = { x: 100, y: 100, width: 50, height: 20 };
    const alignment = { rect, targetRect, anchor: 'right-bottom' };
    expect(getAlignOffset(alignment)).toEqual(at(140, 110));
    expect(getAlignOffset({ ...alignment, alignDirection: 'x' })).toEqual(at(140, 0));
  });
});

it('finds the painted pixels', () => {
  const data = new Uint8ClampedArray(16);
  data[15] = 1;
  expect(getOpaquePixelBounds({ data, width: 2, height: 2 })).toMatchObject({ x: 1, y: 1, width: 0, height: 0 });
  expect(getOpaquePixelBounds(null)).toMatchObject({ x: 0, y: 0, width: 0, height: 0 });
});

it('groups intervals that overlap or touch', () => {
  const intervals = [
    [8, 10, 'd'],
    [1, 5, 'a'],
    [6, 7, 'c'],
    [2, 6, 'b'],
    [9, 11, 'e'],
    [20, 21, 'f'],
  ].map(([start, end, id]) => ({ start, end, id }) as { start: number; end: number; id: string });
  expect(groupOverlappingIntervals(intervals)).toEqual([
    ['a', 'b', 'c'],
    ['d', 'e'],
  ]);
});

it('fills scanlines by the non-zero rule', () => {
  const square = (from: number, to: number) => [at(from, from), at(to, from), at(to, to), at(from, to)];
  const full = computeScanlineSpans([square(0, 100), square(25, 75)]);
  expect(full.size).toBe(100);
  expect(full.get(50)).toEqual([{ start: 0, end: 100 }]);
  const frame = computeScanlineSpans([square(0, 100), square(25, 75).reverse()]);
  expect(frame.get(50)).toEqual([
    { start: 0, end: 25 },
    { start: 75, end: 100 },
  ]);
});

it('reports stored text that is no JSON', () => {
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => (key === 'bad' ? '{' : key === 'good' ? '{"a":1}' : null),
  });
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(readStoredJSON('good')).toEqual({ a: 1 });
  expect(readStoredJSON('none')).toBeUndefined();
  expect(readStoredJSON('bad')).toBeUndefined();
  expect(log).toHaveBeenCalledWith('[ Storage ] parse value error:', expect.any(SyntaxError));
  vi.unstubAllGlobals();
  log.mockRestore();
});
