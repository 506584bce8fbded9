import { beforeAll, describe, expect, it } from 'vitest';
import { loadPathKitForTests } from '../../../tests/helpers/load-path-kit';
import { SceneNode } from '../scene';
import type { ElementRecord } from './element';
import { createDisplayByType } from './factory';
import type { QGraphic } from './graphic';

const print = (record: ElementRecord) => {
  const layer = new SceneNode();
  const element = createDisplayByType<QGraphic>('RECT', {
    width: 40,
    height: 20,
    radius: 0,
    viewType: 'print',
    ...record,
  })!;
  return layer.addChild(element);
};

describe('the stroke of the print view', () => {
  beforeAll(loadPathKitForTests);

  it('keeps its width whatever the scale of the element, and follows its moves', () => {
    const element = print({ angle: 30, scale: { x: 3, y: 1 }, stroke: { width: 72 } });
    element.prepareDrawing();
    const display = element.strokeDisplay!;
    expect(element.children).not.toContain(display);
    const { a, b, c, d } = display.worldTransform;
    expect([Math.hypot(a, b), Math.hypot(c, d)].map(value => value.toFixed(9))).toEqual(['1.000000000', '1.000000000']);
    expect(display.graphicsData[0].lineStyle.width).toBe(25.4);

    element.position.set(100, 0);
    element.prepareDrawing();
    expect(element.strokeDisplay).toBe(display);
    const bounds = element.getBounds();
    const withStroke = element.getStrokeBounds();
    expect(withStroke.x).toBeCloseTo(bounds.x - 12.7, 6);
    expect(withStroke.width).toBeCloseTo(bounds.width + 25.4, 6);
  });

  it('is built anew for another form, recoloured for another colour, gone without width', () => {
    const element = print({ stroke: { width: 2 } });
    element.prepareDrawing();
    const display = element.strokeDisplay!;
    element.parseJSON({ stroke: { color: 0xff } });
    element.prepareDrawing();
    expect([element.strokeDisplay === display, display.lineTint]).toEqual([true, 0xff]);
    element.parseJSON({ stroke: { cap: 'round' } });
    element.prepareDrawing();
    expect([element.strokeDisplay === display, display.destroyed]).toEqual([false, true]);
    element.parseJSON({ stroke: { width: 0 } });
    element.prepareDrawing();
    expect(element.strokeDisplay).toBeNull();
  });

  it.each([
    [0, { inside: true, outside: false }],
    [1, { inside: false, outside: true }],
  ])('shows one side only at alignment %i', (alignment, { inside, outside }) => {
    const element = print({ stroke: { width: 10, alignment } });
    element.prepareDrawing();
    const { mask } = element.strokeDisplay!;
    expect([mask?.containsPoint({ x: 1, y: 10 }), mask?.containsPoint({ x: -1, y: 10 })]).toEqual([inside, outside]);
  });
});
