/*
 * The record tests run on a bare scene node wrapped by `ElementOf`, so they show what the shared
 * base does without any shape. The style and drawing tests use `QGraphic`, where paints, tints and
 * hit areas can be observed. Most cases feed a partial record or style in and then read the
 * element back, which checks both what changed and what had to stay.
 */
import { describe, expect, it } from 'vitest';
import { Matrix } from '@/geometry/matrix';
import { DISPLAY_EVENT } from '../enums';
import { SceneNode } from '../scene';
import { isGroupTag, newSingleTag } from '../scene/group-tag';
import { ElementOf } from './element';
import { QGraphic } from './graphic';
import { inRandomRounds } from '../../../tests/helpers/random';

const node = () => new (ElementOf(SceneNode))();

describe('element record', () => {
  it('comes back the same from any place, mirrors included', () =>
    inRandomRounds({ rounds: 300 }, random => {
      const between = (from: number, to: number) => random.between(from, to);
      const randomMatrix = () =>
        new Matrix()
          .scale(between(0.1, 5) * (random.chance() ? -1 : 1), between(0.1, 5) * (random.chance() ? -1 : 1))
          .rotate(between(0, 7))
          .append(new Matrix(1, between(-0.5, 0.5), between(-0.5, 0.5), 1, 0, 0))
          .translate(between(-500, 500), between(-500, 500));
      // The container gets a random matrix of its own, which must not show in the record:
      // positions are relative to it, not to the world.
      const container = new SceneNode().setFromMatrix(randomMatrix());
      const group = container.addChild(new SceneNode().setFromMatrix(randomMatrix()));
      const element = group.addChild(node());
      element.setFromMatrix(randomMatrix());
      const copy = container.addChild(node());
      copy.parseJSON(JSON.parse(JSON.stringify(element.toJSON(container))));
      // The copy hangs directly in the container, so its local matrix has to contain the group's
      // as well, group first.
      expect(copy.localTransform.equals(Matrix.product(group.localTransform, element.localTransform), 1e-9)).toBe(true);
    }));

  it('stores mirrors as a rotation and a skew, never as a negative scale', () => {
    const element = node();
    element.scale.set(-1, 1);
    // Mirroring x gives the matrix (-1, 0, 0, 1). A half turn accounts for the first column, and a
    // skew of π turns the second one back, so both scales stay positive.
    expect(element.toJSON()).toMatchObject({ angle: 180, scale: { x: 1, y: 1 }, skew: { x: Math.PI, y: 0 } });
  });

  it('builds the matrix that a record describes', () => {
    const element = node();
    element.parseJSON({ angle: 90, scale: { x: 2, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 }, x: 10, y: 5 });
    // At 90 degrees the x axis, scaled by 2, becomes (0, 2) and the y axis (-1, 0); with the pivot
    // at zero, x and y pass straight into the translation.
    expect(element.localTransform.equals(new Matrix(0, 2, -1, 0, 10, 5), 1e-12)).toBe(true);
  });

  it('keeps what a partial record leaves out', () => {
    const element = node();
    element.position.set(3, 4);
    element.zOrder = 7;
    element.customData = { b: 2 };
    const { id, groupTag } = element;
    const heard: unknown[] = [];
    element.on(DISPLAY_EVENT.ATTRS_CHANGED, record => heard.push(record));
    // The blank id must not replace the existing one, whereas `customData` is merged key by key
    // with what is there.
    const record = { visible: false, id: '', customData: { a: { deep: 1 } } };
    element.parseJSON(record);
    expect(element).toMatchObject({ x: 3, y: 4, zOrder: 7, id, groupTag, visible: false });
    expect(heard).toEqual([record]);
    expect(element.customData).toEqual({ b: 2, a: { deep: 1 } });
    // Changing the source record and the exported one afterwards proves that data is copied deeply
    // on the way in and on the way out.
    record.customData.a.deep = 5;
    (element.toJSON().customData as any).b = 9;
    expect(element.customData).toEqual({ b: 2, a: { deep: 1 } });
  });

  it('gives a lone element a tag of its own, and a new one when it is cleared', () => {
    const element = node();
    const tag = element.groupTag;
    expect(tag).toBeTruthy();
    element.parseJSON({ groupTag: '' });
    expect([tag, '']).not.toContain(element.groupTag);
    // One random tag in 4096 looks like a group's.
    const tags = Array.from({ length: 50_000 }, newSingleTag);
    // At one in 4096, about 12 of these 50,000 would be mistaken for group tags if they were not
    // kept out.
    expect(tags.filter(isGroupTag)).toEqual([]);
  });
});

describe('display style', () => {
  it('falls back on the colour when a gradient has no sound stop', () => {
    const element = new QGraphic();
    // The only stop has an alpha that is not a number, so it is dropped and the paint becomes a
    // plain colour with default values.
    element.setDisplayStyle({
      fill: { paintType: 'gradient', gradient: { stops: [{ color: 1, alpha: Number.NaN, offset: 0 }] } },
    });
    expect(element.displayStyle?.fill).toMatchObject({
      paintType: 'color',
      color: 0,
      alpha: 1,
      gradient: { stops: [] },
    });
  });

  it('forgets the preset with the first real change', () => {
    const element = new QGraphic();
    element.setDisplayStyle({ refId: 'preset', fill: { color: 5 } });
    // Setting an equal colour is no change, so the link to the preset survives until 6 replaces 5.
    element.setDisplayStyle({ fill: { color: 5 } });
    expect(element.displayStyle?.refId).toBe('preset');
    element.setDisplayStyle({ fill: { color: 6 } });
    expect(element.displayStyle).not.toHaveProperty('refId');
  });

  // Width changes the form of the stroke, colour and alpha only its paint. A scale counts by its
  // mere presence, even at 1, while `visible` and `viewType` count only when they differ from the
  // element's current value.
  it.each([
    [{ stroke: { color: 255 } }, false],
    [{ stroke: { width: 2 } }, true],
    [{ stroke: { alpha: 0.5 } }, false],
    [{ scale: { x: 1, y: 1 } }, true],
    [{ visible: true }, false],
    [{ viewType: 'print' }, true],
  ])('knows whether %j asks for a new stroke', (record, expected) => {
    expect(new QGraphic().resolveShouldRedrawStroke(record as any)).toBe(expected);
  });
});

describe('QGraphic', () => {
  const square = () => {
    const graphic = new QGraphic({ viewType: 'laser', lineColor: 1, fillColor: 2 });
    graphic.lineStyle({ width: 1, alignment: 0, native: true }).drawRect(0, 0, 10, 10);
    graphic.draw();
    return graphic;
  };

  it('shows the layer colour, filled only where filling is allowed', () => {
    const graphic = square();
    graphic.parseJSON({ isFill: true, layerColor: '#ff8000' });
    expect(graphic).toMatchObject({ lineTint: 0xff8000, fillTint: 0xff8000, fillTintAlpha: 1 });
    graphic.parseJSON({ enableFill: false });
    expect(graphic).toMatchObject({ fillTintAlpha: 0, lineTintAlpha: 1 });
  });

  it('leaves the stroke of the print view to its stroke display', () => {
    const graphic = square();
    graphic.parseJSON({ viewType: 'print', fill: { visible: true, color: 7, alpha: 0.5 } });
    expect(graphic).toMatchObject({ fillTint: 7, fillTintAlpha: 0.5, lineTintAlpha: 0 });
    // Without a stroke display the graphic draws the stroke itself, but a width of 0 still leaves
    // nothing to show.
    graphic.useStrokeDisplay = false;
    graphic.parseJSON({ stroke: { width: 0 } });
    expect(graphic.lineTintAlpha).toBe(0);
    graphic.parseJSON({ stroke: { width: 72, color: 9, alignment: 0.5 } });
    expect(graphic).toMatchObject({ lineTint: 9, lineTintAlpha: 1 });
    // Widths are given in points and drawn in millimetres: 72 points are one inch, 25.4 mm.
    expect(graphic.graphicsData[0].lineStyle).toMatchObject({ native: false, width: 25.4 });
    expect(graphic.graphicsData).toHaveLength(2);
  });

  it('gives thin elements a hit area that a pointer can meet', () => {
    const graphic = new QGraphic();
    graphic.drawRect(0, 0, 0.2, 5);
    graphic.addHitArea();
    // The width of 0.2 is widened to 1 around its centre at 0.1, so x starts at 0.1 - 0.5 = -0.4;
    // the height of 5 is enough as it is.
    expect(graphic.hitArea).toMatchObject({ x: -0.4, y: 0, width: 1, height: 5 });
    graphic.addLineHitArea({ x: 0, y: 0 }, { x: 10, y: 0 }, 1);
    expect(graphic.hitArea).toMatchObject({ points: [0, -1, 0, 1, 10, 1, 10, -1].map(v => v + 0) });
  });

  it('takes its local size from shown size and scale', () => {
    const graphic = square();
    graphic.parseJSON({ width: 20, scale: { x: 2, y: 1 } });
    // The record's width is the shown one: 20 divided by the x scale of 2 leaves 10.
    expect(graphic.originWidth).toBe(10);
  });
});
