/*
 * Checks `PathView` with real `EditedPath` data: which graphic a pointer meets at several zooms,
 * and which anchors of a path of 20,000 get a graphic. The second case moves the view by changing
 * the shared `view` object before it calls `follow`.
 */
import { expect, it } from 'vitest';
import { PathData } from '@/geometry/path-data';
import { SceneInteraction, SceneNode } from '../../scene';
import { AnchorPointGraphic } from './anchor-point-graphic';
import { EditedPath } from './edited-path';
import { PathView } from './path-view';
import { SegmentGraphic } from './segment-graphic';

it('finds anchors and bulging segments under the pointer at any zoom', () => {
  for (const zoom of [0.5, 1, 8]) {
    const path = new EditedPath();
    path.read(new PathData().addString('M0 0C0 80 100 80 100 0L200 0').toPathEditData().contours);
    const view = new PathView(
      path,
      undefined,
      () => zoom,
      () => {},
    );
    view.sync();
    const interaction = new SceneInteraction();
    interaction.root = new SceneNode();
    interaction.root.addChild(view.container);
    view.container.scale.set(zoom);
    /** A place of the path, and how many screen pixels beside it. */
    const hit = (x: number, y: number, beside: number) => interaction.hitTest({ x: x * zoom, y: y * zoom + beside });
    expect(hit(100, 0, 4)).toBeInstanceOf(AnchorPointGraphic);
    // The curve peaks at y = 80 · 3/4 = 60 for x = 50, so this is 5 screen pixels off it; a
    // segment answers below 6, hence the hits at 5 and the miss at 7.
    expect(hit(50, 60, 5)).toBeInstanceOf(SegmentGraphic);
    expect(hit(150, 0, -5)).toBeInstanceOf(SegmentGraphic);
    expect(hit(150, 0, -7)).toBe(null);
  }
});

it('makes anchors of a long path only where they are seen and can be told apart', () => {
  const path = new EditedPath();
  const points = Array.from({ length: 20_000 }, (_, i) => `${i / 100} ${i % 2}`);
  path.read(new PathData().addString(`M${points.join('L')}`).toPathEditData().contours);
  const view = { leftBound: 0, topBound: -5, rightBound: 200, bottomBound: 5 };
  const shown = new PathView(
    path,
    undefined,
    () => 1,
    () => {},
    () => view,
  );
  shown.sync();
  expect(shown.pointGraphicMap.size).toBe(0);
  Object.assign(view, { leftBound: 50, rightBound: 60 });
  const [selected] = [...path.nodes()];
  shown.follow([selected.value.id]);
  // Anchors lie 0.01 apart, so x from 50 to 60 holds 1001 of them; the selected first anchor, out
  // of view at x = 0, makes 1002.
  expect(shown.pointGraphicMap.size).toBe(1002);
  expect(shown.graphic(selected.value.id)).toBeDefined();
});
