/*
 * Checks how the frame around a selection measures elements and how it moves, scales, turns and
 * skews them, along with the size and place changes that panels ask for. Tests that need a scene
 * build a fresh one, select elements and then either send pointer events through the scene's
 * interaction or call the transformer directly. Pointer positions are in screen pixels while
 * element positions and sizes are in drawing units, so expected values depend on the zoom given to
 * the scene. Several drags within one test share its state: a later one starts where the earlier
 * one left the element.
 */
import { describe, expect, it } from 'vitest';
import { calculateGroupOrientedBounds, calculateOrientedBounds, SelectionTransformer } from '.';
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { inRandomRounds } from '../../../../tests/helpers/random';
import type { SceneElement } from '../../contracts';
import { GraphicsNode, SceneInteraction, SceneNode, type SourcePointerEvent } from '../../scene';
import type { CanvasViewport } from '../view/canvas-viewport';
import { resizeElementsToSize } from './selection-transformer';
import { FRAME_DEFAULTS } from './handle-table';
import { snapAngle } from './snap-angle';

/**
 * A drawing point (x, y) under the layer appears on the screen at (30 + scale · x, 40 + scale ·
 * y). With the default scale, an element at (5, 5) starts at (40, 50), which is why presses around
 * (50, 60) land on it.
 */
function scene(scale = 2) {
  const stage = new SceneNode();
  const viewport = stage.addChild(new SceneNode());
  viewport.scale.set(scale);
  viewport.position.set(30, 40);
  const layer = viewport.addChild(new SceneNode());
  const elements: SceneElement[] = [];
  const add = (width: number, height: number, x = 0, y = 0, parent: SceneNode = layer) => {
    const element = parent.addChild(
      new GraphicsNode().beginFill(0).drawRect(0, 0, width, height),
    ) as never as SceneElement;
    element.position.set(x, y);
    element.interactive = true;
    element.lockRatio = false;
    elements.push(element);
    return element;
  };
  // The viewport node itself plays the view, so its scale and offset are the real ones. The getter
  // hands out the live array, and elements added later are found too.
  const view = Object.assign(viewport, {
    getInteractiveElements: () => elements,
    displayLayer: layer,
    tempLayer: null,
  }) as never as CanvasViewport;
  // A child of the stage and not of the viewport: the zoom moves the elements under the frame but
  // does not scale the frame's own coordinates.
  const transformer = stage.addChild(new SelectionTransformer(view, { stage }));
  const interaction = new SceneInteraction();
  interaction.root = stage;
  // The client coordinates stay zero because the position travels as a separate argument beside
  // the event.
  const event = (type: string): SourcePointerEvent => ({
    type,
    pointerId: 1,
    pointerType: 'mouse',
    button: 0,
    buttons: 1,
    clientX: 0,
    clientY: 0,
    timeStamp: 0,
    shiftKey: false,
    ctrlKey: false,
    altKey: false,
    metaKey: false,
  });
  // Presses at the first point, moves through the others and lets go at the last. The last point
  // needs its own move, since letting go ends a drag without applying a position.
  const drag = (...points: PointLike[]) => {
    interaction.pointerDown(event('pointerdown'), points[0]);
    for (const point of points.slice(1)) interaction.pointerMove(event('pointermove'), point);
    interaction.pointerUp(event('pointerup'), points[points.length - 1]);
  };
  return { viewport: view, layer, add, transformer, drag };
}

const cornersOf = (element: SceneElement) => calculateOrientedBounds(element).hull;
const near = (actual: PointLike, expected: PointLike) => {
  expect(actual.x).toBeCloseTo(expected.x, 6);
  expect(actual.y).toBeCloseTo(expected.y, 6);
};

describe('measuring', () => {
  it('gives an element its own turned box and a group an upright one', () => {
    const { add } = scene(1);
    const element = add(100, 50);
    element.rotation = Math.PI / 6;
    const own = calculateOrientedBounds(element);
    expect([own.innerBounds.width, own.innerBounds.height, own.rotation]).toEqual([
      expect.closeTo(100, 6),
      expect.closeTo(50, 6),
      expect.closeTo(Math.PI / 6, 9),
    ]);
    // The upright box around the turned one: 100 · cos 30° + 50 · sin 30° = 111.6 wide and 100 ·
    // sin 30° + 50 · cos 30° = 93.3 high.
    const upright = calculateGroupOrientedBounds([element]).innerBounds;
    expect(upright.width).toBeCloseTo(111.6, 1);
    expect(upright.height).toBeCloseTo(93.3, 1);
  });
});

it('fits a frame to a drawing whose parts are turned, such as a bent text', () => {
  const text = new GraphicsNode();
  const letter = text.addChild(new GraphicsNode().beginFill(0).drawCircle(0, 0, 10));
  letter.angle = 45;
  // A circle of radius 10 stays 20 wide however it is turned. Turning its square box by 45° and
  // boxing that again would give about 28.
  const { width, height } = calculateGroupOrientedBounds([text], 0).innerBounds;
  expect([width, height].map(Math.round)).toEqual([20, 20]);
});

describe('a drag of the frame', () => {
  it('moves the selection exactly with the pointer and commits once; back at the press point nothing has moved', () => {
    const { add, transformer, drag } = scene(2);
    const element = add(20, 10, 5, 5);
    transformer.selected = [element];
    const commits: unknown[] = [];
    transformer.on('transformcommit', commit => commits.push(commit));
    // Way is measured from the press point, so the tiny first step loses nothing: 20 pixels at
    // zoom 2 are 10 units, from (5, 5) to (15, 15).
    drag({ x: 50, y: 60 }, { x: 51, y: 60 }, { x: 70, y: 80 });
    near(element.position, { x: 15, y: 15 });
    // The last two points lie next to the press point, yet must still count as moves because the
    // drag has already begun. Otherwise the element would stay where the far point took it.
    drag({ x: 70, y: 80 }, { x: 200, y: 10 }, { x: 71, y: 81 }, { x: 70, y: 80 });
    near(element.position, { x: 15, y: 15 });
    // Returning to the start still commits, because a drag took place.
    expect(commits).toEqual([{ type: 'translate' }, { type: 'translate' }]);
  });

  it('takes a click with a trembling hand for a click, on the frame and on its handles', () => {
    const { add, transformer, drag } = scene(2);
    const element = add(50, 40, 5, 5);
    transformer.selected = [element];
    let commits = 0;
    transformer.on('transformcommit', () => commits++);
    const { topLeft, center } = transformer.getGroupBounds();
    // No point is more than about 2.3 pixels from the press, too little to begin a drag.
    for (const { x, y } of [topLeft, center]) drag({ x, y }, { x: x + 1, y }, { x: x + 1, y: y + 2 }, { x, y: y + 1 });
    near(element.position, { x: 5, y: 5 });
    expect([commits, element.scale.x]).toEqual([0, 1]);
  });

  it('stops at the edge of the area that it may not leave, at any zoom', () => {
    const { add, transformer, drag } = scene(2);
    const element = add(20, 10, 5, 5);
    transformer.selected = [element];
    transformer.setMovableArea({ minX: 2, minY: 0, maxX: 60, maxY: 40 });
    // The pointer asks for 15 units to the left, but the box starts at x = 5 and the area at 2, so
    // only 3 are granted.
    drag({ x: 50, y: 60 }, { x: 60, y: 60 }, { x: 20, y: 60 });
    near(element.position, { x: 2, y: 5 });
    // Asks for 100 and 70 units. The box, now from (2, 5) to (22, 15), can go 38 and 25 before its
    // far corner meets (60, 40).
    drag({ x: 50, y: 60 }, { x: 60, y: 70 }, { x: 250, y: 200 });
    near(element.position, { x: 40, y: 30 });
  });

  it.each([
    [6, 6],
    [8, 3],
    [40, 0.001],
  ])('moves a selection of %i × %i that its handles would cover', (width, height) => {
    const { add, transformer, drag } = scene(2);
    const element = add(width, height, 5, 5);
    transformer.selected = [element];
    const { x, y } = transformer.getGroupBounds().center;
    drag({ x, y }, { x: x + 10, y }, { x: x + 20, y: y + 20 });
    near(element.position, { x: 15, y: 15 });
    expect([element.scale.x, element.scale.y]).toEqual([1, 1]);
  });

  it('scales by a corner, keeps the ratio when locked, and never goes below the smallest size or mirrors', () => {
    const { add, transformer, drag } = scene(2);
    const element = add(20, 10);
    transformer.selected = [element];
    // Read anew for each drag, as the corner has moved since the last one.
    const corner = () => transformer.getGroupBounds().bottomRight;
    // The top left corner stays at (30, 40) on the screen, so the new size is (110 − 30) / 2 by
    // (70 − 40) / 2.
    drag(corner(), { x: 80, y: 70 }, { x: 110, y: 70 });
    expect([element.width, element.height].map(Math.round)).toEqual([40, 15]);
    transformer.changeSelectLockRadio(true);
    // The pointer only goes sideways: the width doubles from 40 to 80, and the locked ratio takes
    // the height from 15 to 30.
    drag(corner(), { x: 120, y: 70 }, { x: 190, y: 70 });
    expect([element.width, element.height].map(Math.round)).toEqual([80, 30]);
    transformer.changeSelectLockRadio(false);
    // Far beyond the fixed corner, where an unlimited scale would turn negative.
    drag(corner(), { x: 0, y: 0 }, { x: -500, y: -500 });
    expect([element.width, element.height]).toEqual([expect.closeTo(1, 6), expect.closeTo(1, 6)]);
    expect(element.scale.x).toBeGreaterThan(0);
  });
});

describe('transforms of mirrored, nested and turned elements', () => {
  it('keep every corner where the product of the matrices puts it, over any chain of steps', () =>
    inRandomRounds({ seed: 7, rounds: 1 }, random => {
      const { add, layer, transformer } = scene(1.7);
      const some = () => random.between(-1, 1);
      const elements = Array.from({ length: 6 }, (_, i) => {
        const parent = layer.addChild(new SceneNode());
        // The first factor stays positive and the fourth negative, both at least 1 in size, so
        // every second parent mirrors and shears what is in it.
        if (i % 2) parent.setFromMatrix(new Matrix(some() + 2, some(), some(), -some() - 2, 5, 6));
        return add(10 + i, 20, some() * 50, some() * 50, parent);
      });
      transformer.selected = elements;
      // Taken before the first step, in each element's own coordinates, which no transform of the
      // element changes.
      const localCorners = elements.map(element => cornersOf(element).map(corner => element.toLocal(corner)));
      const expected = elements.map(element => element.worldTransform.clone());
      transformer.on('transformchange', (_kind, matrix?: Matrix) => {
        // A commit may announce a change without a matrix. Steps pass theirs in screen
        // coordinates, hence the multiplication from the left.
        if (matrix) for (const world of expected) world.prepend(matrix);
      });
      for (let i = 0; i < 60; i++) {
        const point = { x: 200 + some() * 150, y: 200 + some() * 150 };
        if (i % 4 === 0) transformer.translateGroup({ x: some() * 20, y: some() * 20 });
        else if (i % 4 === 1) transformer.scaleGroup(some() > 0 ? 'bottomRight' : 'topLeft', point);
        else if (i % 4 === 2) transformer.rotateGroup('rotator', point);
        else transformer.skewGroup(some() > 0 ? 'skewHorizontal' : 'skewVertical', point);
        // Four kinds of step against a commit at every fifth: in turn, each kind is followed by
        // one.
        if (i % 5 === 0) transformer.commitGroup();
      }
      elements.forEach((element, i) =>
        localCorners[i].forEach(corner => {
          const { x, y } = element.toGlobal(corner);
          const wanted = expected[i].apply(corner);
          // The error is judged relative to the distance from the origin, as rounding grows with
          // the coordinates over 60 steps.
          const size = Math.max(1, Math.abs(wanted.x), Math.abs(wanted.y));
          expect(Math.hypot(x - wanted.x, y - wanted.y) / size).toBeLessThan(1e-6);
        }),
      );
    }));
});

it.each([
  [44, 45],
  [224, -135],
  [269, -90],
  [359, 0],
  [-359, 0],
  [100, 100],
])('turns by %i degrees to %i', (angle, expected) => {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const { rotationSnaps, rotationSnapTolerance } = FRAME_DEFAULTS;
  // Results come back within half a turn: 224° snaps to 225°, which is given as −135°, and 359° to
  // 0. At 100° no snap is close enough, so the angle stays.
  expect(snapAngle(radians(angle), rotationSnapTolerance, rotationSnaps)).toBeCloseTo(radians(expected), 9);
});

describe('sizes and places from the panels', () => {
  it.each([
    [{ width: 50, height: 40, lockAspectRatio: true }, [50, 25]],
    [{ height: 100, lockAspectRatio: true }, [200, 100]],
    [{ width: 0, height: 20, lockAspectRatio: false }, [100, 20]],
  ])('resizes 100 × 50 to %o', (size, expected) => {
    const { add, viewport } = scene(3);
    const element = add(100, 50, 7, 8);
    // With a locked ratio the width decides if both are given: 50 makes the height 25 and the 40
    // is ignored. A width of 0 counts as not given.
    resizeElementsToSize(viewport, [element], size);
    expect([element.width, element.height]).toEqual(expected.map(value => expect.closeTo(value, 6)));
    near(element.position, { x: 7, y: 8 });
  });

  it('moves by viewport units inside scaled parents, and leaves locked elements', () => {
    const { add, layer, transformer } = scene(3);
    const group = layer.addChild(new SceneNode());
    group.scale.set(4);
    const inner = add(10, 10, 0, 0, group);
    const locked = add(10, 10, 50, 50);
    locked.enableTransform = false;
    transformer.selected = [inner, locked];
    // The 8 units are the viewport's, so its zoom of 3 plays no part; inside the group scaled by 4
    // they become 2.
    transformer.translateSelected({ deltaX: 8 });
    near(inner.position, { x: 2, y: 0 });
    near(locked.position, { x: 50, y: 50 });
  });
});
