import { describe, expect, it, vi } from 'vitest';
import { ALIGN_TYPE } from '@/canvas/enums';
import { PathElement } from '@/canvas/model/path-element';
import { SceneNode } from '@/canvas/scene';
import { getAlignTargets, getElementPathString, renderOffscreen } from './offscreen';

const box = (x: number, y: number, size: number, record = {}) =>
  new PathElement(null, { dPath: `M0 0H${size}V${size}H0Z`, x, y, ...record });

describe('align and distribute', () => {
  const entries = [box(0, 0, 10, { zOrder: 3 }), box(50, 5, 20, { zOrder: 1 }), box(90, 30, 10, { zOrder: 2 })];
  const targetsOf = (alignType: string, options = {}) => {
    const targets = getAlignTargets({ alignType, entries, ...options });
    return entries.map(({ id }) => targets.get(id));
  };

  it.each([
    [ALIGN_TYPE.LEFT, 'worldTargetX', [0, 0, 0]],
    [ALIGN_TYPE.RIGHT, 'worldTargetX', [90, 80, 90]],
    [ALIGN_TYPE.BOTTOM, 'worldTargetY', [30, 20, 30]],
    [ALIGN_TYPE.VERTICAL_CENTER, 'worldTargetX', [45, 40, 45]],
    [ALIGN_TYPE.HORIZONTAL_DISTRIBUTE, 'worldTargetX', [0, 40, 90]],
  ] as const)('%s', (type, axis, expected) => {
    expect(targetsOf(type).map(target => target?.[axis])).toEqual(expected);
  });

  it('centres on the lowest element, or with Shift on the last one', () => {
    expect(targetsOf(ALIGN_TYPE.ALIGN_CENTER)[0]).toEqual({ worldTargetX: 55, worldTargetY: 10 });
    expect(targetsOf(ALIGN_TYPE.ALIGN_CENTER, { withShiftKey: true })[0]).toEqual({
      worldTargetX: 90,
      worldTargetY: 30,
    });
  });

  it('moves groups as one and distributes only three or more', () => {
    const group = [box(0, 0, 10, { groupTag: 'g-1' }), box(20, 0, 10, { groupTag: 'g-1' })];
    const targets = getAlignTargets({ alignType: ALIGN_TYPE.RIGHT, entries: [group, box(90, 0, 10)] });
    expect(targets.get('g-1')).toEqual({ worldTargetX: 70 });
    expect(getAlignTargets({ alignType: ALIGN_TYPE.VERTICAL_DISTRIBUTE, entries: [group, entries[0]] }).size).toBe(0);
  });
});

it('writes the outline where the reference sees it', () => {
  const viewport = new SceneNode();
  const curve = viewport.addChild(new PathElement(null, { dPath: 'M0 0A5 5 0 0 1 10 0', x: 5 }));
  expect(getElementPathString(curve, viewport, { keepCurve: true })).toBe('M5,0A5,5 0,0,1 15,0');
  expect(getElementPathString(curve, viewport, { fractionPrecision: 2 })).toMatch(/^M5, 0(L[-\d.]+, [-\d.]+)+L15, 0$/);
});

it('draws one element alone, no larger than allowed and never empty', () => {
  const pixels = { getContext: () => ({ getImageData: () => 'pixels' }) } as unknown as HTMLCanvasElement;
  const extract = vi.fn((_node: SceneNode, _options: object) => pixels);
  const element = box(300, 300, 10, { visible: false });
  expect(renderOffscreen(element, extract, { scale: 2, padding: 4 }).scale).toBe(2);
  expect(extract.mock.calls[0][1]).toMatchObject({ region: { x: -2, y: -2, width: 14, height: 14 }, resolution: 2 });
  expect(renderOffscreen(element, extract, { scale: 100, maxSize: 500 }).scale).toBe(50);
  expect(renderOffscreen(box(0, 0, 0.01), extract).scale).toBeCloseTo(100, 9);
  expect(element.visible).toBe(false);
});
