/*
 * Checks the shape elements through their public behaviour: dragging, records, scaling, outlines
 * and the editing of pen anchors. Several tests build an element, store its record or change its
 * scale, and compare box, path text or record with worked values. Elements are made directly, or
 * through createDisplayByType where the kind comes from a record. The pen test sends pointer
 * events through a SceneInteraction, so hit testing and dragging take part as well.
 */
import { describe, expect, it, vi } from 'vitest';
import { SceneInteraction, SceneNode, type ScenePointerEvent, type SourcePointerEvent } from '../../scene';
import type { CanvasElement, ElementRecord } from '../element';
import { createDisplayByType } from '../factory';
import { pickInheritableAttributes } from '../inherited-attributes';
import {
  CircleElement,
  defaultAsymmetricControlPoints,
  defaultControlPoints,
  LineElement,
  PenElement,
  PolygonElement,
  RectElement,
} from '.';

const shift = { shiftKey: true } as ScenePointerEvent;

/** Shown box of an element in its parent. */
function box(element: CanvasElement) {
  const { x, y, width, height } = element.getBounds();
  // Rounding hides floating point noise, and adding 0 turns -0 into 0, which toEqual would tell
  // apart.
  return [x, y, width, height].map(value => Math.round(value * 1e6) / 1e6 + 0);
}

describe.each([
  ['circle', () => new CircleElement()],
  ['rectangle', () => new RectElement()],
])('a %s drawn by a drag', (_name, make) => {
  // Each drag starts at (10, 10). With shift the longer side counts for both: 30 across and 5 up
  // become a square of 30, which reaches from y -20 to 10.
  it.each([
    ['down and to the right', { x: 40, y: 30 }, undefined, [10, 10, 30, 20], false],
    ['up and to the left', { x: -20, y: -10 }, undefined, [-20, -10, 30, 20], true],
    ['with shift, up and to the right', { x: 40, y: 5 }, shift, [10, -20, 30, 30], false],
  ])('%s looks the same before and after the release', (_direction, point, event, expected, isCCW) => {
    const element = make();
    element.start({ x: 10, y: 10 });
    element.update(point, event);
    expect(box(element)).toEqual(expected);
    // While the drag lasts, the mirror matrix is set even if nothing is mirrored; the release
    // clears it.
    expect(element._pathDataFixupMatrix).not.toBeNull();
    const done = vi.fn();
    element.on('DRAW_DONE', done);
    element.end(point, event);
    expect(box(element)).toEqual(expected);
    expect(element).toMatchObject({ isCCW, _pathDataFixupMatrix: null, x: expected[0], y: expected[1] });
    expect(done).toHaveBeenCalledWith(element);
  });
});

describe('CircleElement', () => {
  it('keeps the size of its record', () => {
    // A record holds the scaled size: width 20 at scale 2 means an own width of 10.
    const circle = new CircleElement({ width: 20, height: 10, scale: { x: 2, y: 1 } });
    expect([circle.originWidth, circle.originHeight]).toEqual([10, 10]);
    expect(circle.toJSON()).toMatchObject({ width: 20, height: 10 });
  });
});

describe('RectElement', () => {
  it('limits its corners to what fits', () => {
    // The most that fits is half the shorter side, here 20 / 2. The C in the path shows that the
    // corners are curves.
    const rect = new RectElement({ width: 40, height: 20, radius: 50 });
    expect(rect.toJSON()).toMatchObject({ radius: 10, maxRadius: 10, width: 40, height: 20 });
    expect(rect.toPathString()).toContain('C');
  });

  it('turns a scaling into width and height', () => {
    const rect = new RectElement({ width: 40, height: 20, radius: 5 });
    // The radius already fits, so doubling the width to 80 leaves it at 5.
    rect.scale.x = 2;
    rect.transformUpdate();
    expect(rect).toMatchObject({ originWidth: 80, radius: 5, scale: { x: 1, y: 1 } });
    // Now the radius follows one scaling, 5 * 1.5 = 7.5. The last scaling by 2 must not change it
    // again, and the limit of 10 from the height is not reached.
    rect.isFitRadius = false;
    rect.scale.x = 1.5;
    rect.transformUpdate();
    rect.scale.x = 2;
    rect.transformUpdate();
    expect(rect.radius).toBe(7.5);
  });
});

describe('LineElement', () => {
  it('becomes level or upright with shift and keeps no scale across', () => {
    const line = new LineElement();
    line.start({ x: 0, y: 0 });
    // The drag is longer across than down, so shift makes the line level and y falls back to 0.
    line.end({ x: 30, y: 10 }, shift);
    expect(line.endPoint).toMatchObject({ x: 30, y: 0 });
    // A level line still has a tiny height instead of 0.
    expect(line.getLocalBounds().height).toBe(0.001);
    // Scale along the line survives the commit; across it, 5 goes back to 1.
    line.scale.set(2, 5);
    line.transformCommit();
    expect([line.scale.x, line.scale.y]).toEqual([2, 1]);
  });
});

describe('PenElement', () => {
  // The argument pair for the pointer methods of SceneInteraction: a minimal source event and the
  // point.
  const event = (type: string, x: number, y: number) =>
    [{ type, pointerId: 1 } as SourcePointerEvent, { x, y }] as const;

  // A pen with three anchors that is still being drawn.
  const drawn = () => {
    const pen = new PenElement();
    for (const point of [
      { x: 0, y: 0 },
      { x: 50, y: 0 },
      { x: 50, y: 50 },
    ])
      pen.start(point);
    return pen;
  };

  it('closes at its first anchor', () => {
    const pen = drawn();
    expect([pen.isDone, pen.pointGraphics.length]).toEqual([false, 3]);
    // Close to the first anchor is enough: (2, -2) is less than 3 away from (0, 0). It adds no
    // anchor, but closes the path and removes the anchor graphics.
    pen.start({ x: 2, y: -2 });
    expect(pen).toMatchObject({ isDone: true, isClosePath: true, pointGraphics: [] });
    expect(pen.getSVGShapeAttrs().d).toBe('M0 0 L50 0 L50 50 L0 0 ');
  });

  it('gives a corner handles and drags them', () => {
    const pen = drawn();
    pen.done();
    pen.enterEditMode();
    // The double click turns the corner at (50, 0) into a curve. Its first handle points towards
    // the previous anchor and its second towards the next, hence the comparison of both axes.
    pen.pointGraphics[1].emit('DOUBLE_CLICK');
    const [cp1, cp2] = pen.controlPoints[1];
    expect([cp1.x < cp2.x, cp1.y < cp2.y]).toEqual([true, true]);

    const input = new SceneInteraction();
    input.root = new SceneNode();
    input.root.addChild(pen);
    // Drags the first handle to (30, -10). The other one is mirrored through the anchor at (50,
    // 0): 2 * 50 - 30 = 70, and 10 for y.
    input.pointerDown(...event('pointerdown', cp1.x, cp1.y));
    input.pointerMove(...event('pointermove', 40, -5));
    input.pointerMove(...event('pointermove', 30, -10));
    input.pointerUp(...event('pointerup', 30, -10));
    expect(pen.controlPoints[1]).toEqual([
      { x: 30, y: -10 },
      { x: 70, y: 10 },
    ]);

    // Moving the anchor itself by (5, -3) carries both handles along, so their offsets from it
    // stay the same.
    input.pointerDown(...event('pointerdown', 50, 0));
    input.pointerMove(...event('pointermove', 55, -3));
    input.pointerUp(...event('pointerup', 55, -3));
    expect(pen.points[1]).toEqual({ x: 55, y: -3 });
    expect(pen.controlPoints[1]).toEqual([
      { x: 35, y: -13 },
      { x: 75, y: 7 },
    ]);
  });

  // Pairs of neighbours around the point (50, 20): from left to right, reversed, in one upright
  // line, and aslant.
  it.each([
    [
      { x: 0, y: 0 },
      { x: 100, y: 0 },
    ],
    [
      { x: 100, y: 0 },
      { x: 0, y: 0 },
    ],
    [
      { x: 50, y: 90 },
      { x: 50, y: -10 },
    ],
    [
      { x: 90, y: 90 },
      { x: 10, y: 30 },
    ],
  ])('lays default handles towards the neighbours %j and %j', (prev, next) => {
    const point = { x: 50, y: 20 };
    const distance = (a: { x: number; y: number }, b: { x: number; y: number }) => Math.hypot(a.x - b.x, a.y - b.y);
    const { cp1, cp2 } = defaultControlPoints(prev, point, next);
    // The first handle has to lie on the side of the previous neighbour, whatever the direction of
    // the path.
    expect(distance(cp1, prev)).toBeLessThan(distance(cp2, prev));
    expect(distance(cp1, point)).toBeCloseTo(distance(cp2, point));
    const uneven = defaultAsymmetricControlPoints(prev, point, next);
    // In the asymmetric form the first handle is twice as long as the second.
    expect(distance(uneven.cp1, point)).toBeCloseTo(2 * distance(uneven.cp2, point));
  });
});

describe('the factory', () => {
  const common = { x: 12, y: 34, angle: 30, zOrder: 3, groupTag: 'g-1', layerTag: '#ff0000', layerColor: '#ff0000' };
  const records: ElementRecord[] = [
    { type: 'CIRCLE', width: 20, height: 10, scale: { x: 0.01, y: 0.01 }, isFill: true },
    { type: 'RECT', width: 20, height: 10, radius: 2 },
    { type: 'LINE', endPoint: { x: 5, y: 6 } },
    { type: 'POLYGON', points: [0, 0, 10, 0, 10, 10], isClosePath: true },
    {
      type: 'PEN',
      points: [
        { x: 0, y: 0 },
        { x: 9, y: 0 },
      ],
      controlPoints: {
        1: [
          { x: 5, y: 5 },
          { x: 13, y: -5 },
        ],
      },
    },
  ];

  it.each(records)('builds a $type whose record builds the same again', record => {
    const layer = new SceneNode();
    const first = layer.addChild(createDisplayByType(record.type!, { ...common, ...record })!);
    // The detour through JSON text leaves only what a stored record can hold; undefined values
    // drop out.
    const stored = JSON.parse(JSON.stringify(first.toJSON(layer)));
    expect(stored).toMatchObject({ type: record.type, zOrder: 3, groupTag: 'g-1' });
    const second = layer.addChild(createDisplayByType(record.type!, stored)!);
    // The place in the layer is taken from the stored offsets before the two boxes are compared.
    second.position.set(stored.offsetX, stored.offsetY);
    const again = JSON.parse(JSON.stringify(second.toJSON(layer)));
    // Compares the order of the keys too, not just their presence.
    expect(Object.keys(again)).toEqual(Object.keys(stored));
    expect(box(second)).toEqual(box(first));
    expect(second.toPathString()).toBe(first.toPathString());
  });

  it('answers nothing to what it cannot build', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    expect(createDisplayByType('ANCHOR_POINT', {})).toBeUndefined();
    // A broken point makes the whole element undefined instead of throwing.
    expect(createDisplayByType('PEN', { points: [null] })).toBeUndefined();
  });

  it('hands on the look of an element, not its place', () => {
    const rect = new RectElement({ ...common, width: 5, height: 5, fill: { color: 7 } });
    const inherited = pickInheritableAttributes(rect, 'part');
    // The group and the fill pass on to a part; place, identity and kind must not.
    expect(inherited).toMatchObject({ groupTag: 'g-1', fill: { color: 7 } });
    for (const key of ['x', 'id', 'type', 'style', 'fillRule']) expect(inherited).not.toHaveProperty(key);
  });
});

it('writes an open polygon as a line', () => {
  expect(new PolygonElement({ points: [0, 0, 5, 5] }).toPathString()).toBe('M0,0L5,5');
});

it('gives the points of an outline that passes one twice', () => {
  // The outline passes (5, 5) twice, but not in a row, so both visits stay. Closed, it loses the
  // final point that repeats the first. Open, it loses only the direct repetition and keeps its
  // return to (0, 0).
  const crossed = [0, 0, 5, 5, 0, 10, 10, 10, 5, 5, 10, 0];
  const flatPoints = (record: ElementRecord) =>
    new PolygonElement(record).getRealPoints()[0].flatMap(({ x, y }) => [x, y]);
  expect(flatPoints({ points: [...crossed, 0, 0], isClosePath: true })).toEqual(crossed);
  expect(flatPoints({ points: [0, 0, 5, 5, 5, 5, 0, 0] })).toEqual([0, 0, 5, 5, 0, 0]);
});

it('closes the path of a closed pen', () => {
  const points = [0, 10, 5].map((x, i) => ({ x, y: i * 5 }));
  // The closed path draws the line back to its start before the Z.
  expect(new PenElement({ points, isClosePath: true }).toPathString()).toBe('M0,0L10,5L5,10L0,0Z');
  expect(new PenElement({ points }).toPathString()).toBe('M0,0L10,5L5,10');
});

it.each(['RECT', 'CIRCLE'])('keeps the place of a mirrored %s whose record has a negative scale', type => {
  const first = createDisplayByType(type, { width: 30, height: 20, scale: { x: -1, y: 1 }, x: 50, y: 10 })!;
  // Without x and y the new element can get its place only from the matrix.
  const { x, y, ...record } = first.toJSON();
  const again = createDisplayByType(type, record)!;
  again.setFromMatrix(first.localTransform);
  expect(box(again)).toEqual(box(first));
});

it('scales the corners of an imported rectangle also after it was stored', () => {
  // The constructor finds scale 3 and marks the radius as not yet fitting, so transformUpdate
  // makes it 4 * 3 = 12 and leaves the width at 90.
  const rect = new RectElement({ width: 90, height: 60, radius: 4, scale: { x: 3, y: 3 } });
  rect.transformUpdate();
  expect([rect.originWidth, rect.radius, rect.scale.x]).toEqual([90, 12, 1]);
});

it('fills the middle of a star whose sides cross', () => {
  // Joining every second corner of a pentagon runs around the centre twice. The nonzero rule fills
  // it; even-odd would leave a hole.
  const points = [0, 2, 4, 1, 3].flatMap(i => [Math.sin(i * 0.4 * Math.PI) * 50, -Math.cos(i * 0.4 * Math.PI) * 50]);
  expect(new PolygonElement({ points, isClosePath: true, isFill: true }).containsPoint({ x: 0, y: 0 })).toBe(true);
});

it('gives a circle four nodes, and a large one as many as it needs to be round', () => {
  // Counts the curve commands, one for each node of the smoothed circle.
  const curves = (size: number) => {
    const circle = new CircleElement({ width: size, height: size, scale: { x: 1, y: 1 } });
    circle.smooth();
    return circle.toPathString().match(/C/g)!.length;
  };
  expect([curves(20), curves(200)]).toEqual([4, 8]);
});
