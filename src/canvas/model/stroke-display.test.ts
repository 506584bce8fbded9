/*
 * Checks the separate display that draws an element's stroke in the print view: its width under
 * scaling, its mask for strokes on one side, and when it is kept or rebuilt. Elements come from
 * the factory and get a parent. A test then calls prepareDrawing or asks for the stroke bounds,
 * which brings the stroke up to date, and looks at strokeDisplay or the resulting box.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { loadPathKitForTests } from '../../../tests/helpers/load-path-kit';
import { SceneNode } from '../scene';
import type { ElementRecord } from './element';
import { createDisplayByType } from './factory';
import type { QGraphic } from './graphic';

/**
 * Builds a plain 40 by 20 rectangle in a layer; the given record comes last and can replace each
 * default.
 */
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
  // The path library has to be loaded before a mask is built, as the outline is simplified with
  // it.
  beforeAll(loadPathKitForTests);

  it('keeps its width whatever the scale of the element, and follows its moves', () => {
    const element = print({ angle: 30, scale: { x: 3, y: 1 }, stroke: { width: 72 } });
    element.prepareDrawing();
    const display = element.strokeDisplay!;
    expect(element.children).not.toContain(display);
    // The lengths of both axes are 1, so the element's scale of 3 does not widen the line.
    const { a, b, c, d } = display.worldTransform;
    expect([Math.hypot(a, b), Math.hypot(c, d)].map(value => value.toFixed(9))).toEqual(['1.000000000', '1.000000000']);
    // 72 points are one inch, 25.4 mm.
    expect(display.graphicsData[0].lineStyle.width).toBe(25.4);

    // A move alone must keep the same display and only shift it.
    element.position.set(100, 0);
    element.prepareDrawing();
    expect(element.strokeDisplay).toBe(display);
    const bounds = element.getBounds();
    const withStroke = element.getStrokeBounds();
    // The corners of the turned stroke stand out.
    const corner = 12.7 * (Math.cos(Math.PI / 6) + Math.sin(Math.PI / 6));
    // Half the stroke, 12.7, lies outside the outline; turned by 30 degrees, its corner reaches
    // about 17.35 beyond the bounds.
    expect(withStroke.x).toBeCloseTo(bounds.x - corner, 3);
    expect(withStroke.width).toBeCloseTo(bounds.width + 2 * corner, 3);
  });

  // The same 40 by 20 rectangle in three kinds; the pen needs its flat numbers paired into points.
  it.each([
    ['POLYGON', { points: [0, 0, 40, 0, 40, 20, 0, 20], isClosePath: true }],
    [
      'PEN',
      {
        points: [0, 0, 40, 0, 40, 20, 0, 20].flatMap((x, i, all) => (i % 2 ? [] : { x, y: all[i + 1] })),
        isClosePath: true,
      },
    ],
    ['PATH', { dPath: 'M0,0L40,0L40,20L0,20Z' }],
  ])('has its true width again after a %s was scaled', (type, record) => {
    const element = new SceneNode().addChild(
      createDisplayByType<QGraphic & { transformCommit(): void }>(type, {
        ...record,
        viewType: 'print',
        stroke: { width: 72 },
      })!,
    );
    // Asked for once before the scaling, so that an outdated stroke would show in the second
    // answer.
    element.getStrokeBounds();
    element.scale.set(3, 0.5);
    element.transformCommit();
    const { x, y, width, height } = element.getStrokeBounds();
    const box = [x, y, width, height].map(value => Math.round(value * 100) / 100);
    // The outline is now 120 by 10, and 12.7 is added on each side: 145.4 by 35.4.
    expect(box).toEqual([-12.7, -12.7, 145.4, 35.4]);
  });

  it('shows lines beside the area whose outside it follows', () => {
    const record = { dPath: 'M0 0H30V30H0ZM40 0L60 10', viewType: 'print', stroke: { width: 2, alignment: 1 } };
    const element = new SceneNode().addChild(createDisplayByType<QGraphic>('PATH', record)!);
    element.prepareDrawing();
    const { mask } = element.strokeDisplay!;
    // (15, 5) lies inside the square and is masked out; (50, 5) lies on the open line and must
    // stay visible.
    expect([15, 50].map(x => mask?.containsPoint({ x, y: 5 }))).toEqual([false, true]);
  });

  it('is built anew for another form, recoloured for another colour, gone without width', () => {
    const element = print({ stroke: { width: 2 } });
    element.prepareDrawing();
    const display = element.strokeDisplay!;
    // Only the colour changes, so the same display takes the new tint.
    element.parseJSON({ stroke: { color: 0xff } });
    element.prepareDrawing();
    expect([element.strokeDisplay === display, display.lineTint]).toEqual([true, 0xff]);
    // Another cap changes the form: a new display replaces the old one, which is destroyed.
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
    // The two points lie 1 inside and 1 outside the left edge; the mask may cover only one of
    // them.
    expect([mask?.containsPoint({ x: 1, y: 10 }), mask?.containsPoint({ x: -1, y: 10 })]).toEqual([inside, outside]);
  });
});
