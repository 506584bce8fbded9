/*
 * Tests picking, from plain geometry on polylines up to searches through placed elements. The
 * later tests build a small scene, a zoomed and shifted viewport with path elements in it, and ask
 * in the viewport's coordinates what lies at a point or in a rectangle. Expected distances
 * therefore don't change with the zoom, whereas the reach of the segment searches is in screen
 * pixels. The last test limits the time of a search.
 */
import { describe, expect, it } from 'vitest';
import {
  bisectPolyline,
  distanceToPolylines,
  NO_HIT_DISTANCE,
  pointInPolygon,
  rectsOverlap,
  segmentsIntersect,
  type IndexRange,
} from '@/geometry/polylines';
import { SceneNode } from '../scene';
import { distanceToDisplay, getDisplaysInRect, hitTestDisplaysAtPoint } from './hit-test';
import { PathElement } from './path-element';
import { findNearestSegments, hitCurveOnDisplays } from './segment-hits';
import { PolygonElement } from './shapes';

const at = (x: number, y: number) => ({ x, y });

function scene(paths: string[], zoom = 1) {
  const viewport = new SceneNode();
  viewport.scale.set(zoom);
  // An odd shift, so that mixing up global and viewport coordinates makes a test fail.
  viewport.position.set(7, -3);
  const elements = paths.map(dPath => viewport.addChild(new PathElement(null, { dPath })));
  return { viewport, elements };
}

describe('plane geometry', () => {
  it('measures distances to polylines within a reach', () => {
    expect(distanceToPolylines(at(5, 1), [[0, 0, 10, 0]], 2)).toBe(1);
    expect(distanceToPolylines(at(5, 1), [[0, 0, 10, 0]], 0.5)).toBe(NO_HIT_DISTANCE);
    // One flat list of 200 points: even places hold x in steps of 0.5, odd ones y on a sine wave.
    const wave = Array.from({ length: 400 }, (_, i) => (i % 2 ? Math.sin(i / 9) * 5 : i / 4));
    const out = at(0, 0);
    const whole = distanceToPolylines(at(40, 4), [wave]);
    // Limiting the reach to 9 must change neither the distance nor the nearest point.
    expect(distanceToPolylines(at(40, 4), [wave], 9, out)).toBe(whole);
    expect(Math.hypot(out.x - 40, out.y - 4)).toBeCloseTo(whole, 12);
  });

  it('crosses segments, touching ones included and parallel ones not', () => {
    expect(segmentsIntersect(at(0, 0), at(10, 10), at(0, 10), at(10, 0))).toBe(true);
    expect(segmentsIntersect(at(0, 0), at(10, 0), at(10, 0), at(10, 5))).toBe(true);
    // These two overlap on one line, yet the answer is undefined, not false: parallel segments
    // have no single crossing.
    expect(segmentsIntersect(at(0, 0), at(10, 0), at(5, 0), at(15, 0))).toBeUndefined();
    // The second box begins at x = 10, where the first ends; touching isn't overlapping.
    expect(rectsOverlap(0, 0, 10, 10, 10, 0, 5, 5)).toBe(false);
    expect(pointInPolygon(at(5, 5), [at(0, 0), at(10, 0), at(10, 10), at(0, 10)])).toBe(true);
  });

  it('takes short ranges without a test', () => {
    const ranges: IndexRange[] = [];
    // The test refuses everything, yet the range of four points is returned, so it was never
    // asked.
    bisectPolyline([0, 0, 1, 0, 2, 0, 3, 0], 0, 7, ranges, () => false);
    expect(ranges).toEqual([{ start: 0, end: 7 }]);
  });
});

describe('picking elements', () => {
  // A square with a square hole from 20 to 80, whose contour runs the other way round.
  const ring = 'M0 0H100V100H0ZM20 20V80H80V20Z';

  it('selects with a rectangle what it encloses or crosses, not what it lies in', () => {
    const { viewport, elements } = scene([ring, 'M200 0L300 100'], 2);
    const pick = (x1: number, y1: number, x2: number, y2: number) =>
      getDisplaysInRect(at(x1, y1), at(x2, y2), elements, viewport).map(element => elements.indexOf(element));
    expect(pick(-1, -1, 101, 101)).toEqual([0]);
    // Lies wholly in the hole and meets no outline.
    expect(pick(30, 30, 70, 70)).toEqual([]);
    // The corners are given right to left; the rectangle crosses the hole's edge at x = 20.
    expect(pick(30, 30, 10, 40)).toEqual([0]);
    // Inside the diagonal's bounding box but off the line, which is at y = 5 to 20 there.
    expect(pick(205, 90, 220, 40)).toEqual([]);
    expect(pick(90, 50, 260, 55)).toEqual([0, 1]);
  });

  it('measures how far an outline is, whatever the zoom and turn', () => {
    const { viewport, elements } = scene(['M0 0H100V100H0Z'], 4);
    const [square] = elements;
    // Stretched to 200 × 100 and turned, the square covers x from −100 to 0 and y from 0 to 200,
    // so (10, 100) is 10 away.
    square.parseJSON({ angle: 90, scale: at(2, 1) });
    expect(distanceToDisplay(at(10, 100), square, viewport, 20)).toBeCloseTo(10, 9);
    expect(distanceToDisplay(at(30, 100), square, viewport, 20)).toBe(NO_HIT_DISTANCE);
    expect(distanceToDisplay(at(-50, 100), square, viewport, 20)).toBe(NO_HIT_DISTANCE);
    square.parseJSON({ isFill: true });
    // The same point was no hit before, being 50 from the outline; inside a fill the distance is
    // 0.
    expect(distanceToDisplay(at(-50, 100), square, viewport, 20)).toBe(0);
    square.position.x = 50;
    expect(distanceToDisplay(at(60, 100), square, viewport, 20)).toBe(NO_HIT_DISTANCE);
  });

  it('hits the fill of an open outline', () => {
    const viewport = new SceneNode();
    const open = viewport.addChild(new PolygonElement({ points: [0, 0, 100, 0, 100, 100], isFill: true }));
    // The fill closes the triangle along the diagonal: (80, 40) is inside, (40, 80) is about 28
    // beyond it.
    expect([at(80, 40), at(40, 80)].map(point => distanceToDisplay(point, open, viewport, 20))).toEqual([
      0,
      NO_HIT_DISTANCE,
    ]);
  });

  it('hits by hit area', () => {
    const { viewport, elements } = scene(['M0 0L10 10', 'M50 0L60 10'], 2);
    // The point is about 2.1 off the line but inside the box that the line spans.
    expect(hitTestDisplaysAtPoint(at(5, 2), elements, viewport)).toEqual([elements[0]]);
  });

  it('finds all segments at a node, else the nearest one', () => {
    const { viewport, elements } = scene(['M0 0L10 0L10 10', 'M10 0L20 0'], 10);
    // Three segments meet at (10, 0): two of the first path and one of the second.
    expect(findNearestSegments(elements, at(10.2, 0.1), 6, viewport)).toHaveLength(3);
    const out = at(0, 0);
    expect(findNearestSegments(elements, at(5, 0.3), 6, viewport, out)).toEqual([[0, 0, 10, 0]]);
    expect(out).toEqual(at(5, 0));
    // The nearest segment is 5 units away, which is 50 pixels at zoom 10 and so beyond the reach
    // of 6.
    expect(findNearestSegments(elements, at(5, 5), 6, viewport)).toEqual([]);
  });

  it('describes the curve at the pointer', () => {
    const { viewport, elements } = scene(['M0 0L1 0M0 0M0 20C0 30 10 30 10 20Z'], 10);
    const out = at(0, 0);
    const [hit] = hitCurveOnDisplays(elements, at(5, 27.4), 5, viewport, out)!;
    // The lone `M0 0` doesn't count as a curve, so the closed one has index 1. Its middle is at y
    // = (20 + 3 × 30 + 3 × 30 + 20) / 8 = 27.5.
    expect(hit).toMatchObject({ displayId: elements[0].id, curveIdx: 1, hitCenterPoint: true });
    expect(hit.curveCpInfos).toEqual([{ cps: [at(0, 20), at(0, 30), at(10, 30), at(10, 20)], curveType: 'curve' }]);
    expect(out.y).toBeCloseTo(27.5, 1);
    expect(hitCurveOnDisplays(elements, at(50, 50), 5, viewport, out)).toBeUndefined();
  });

  it('searches 5,000 curved paths under the pointer in a few milliseconds', () => {
    const curve = 'M0 0C5 10 15 10 20 0S35 -10 40 0S55 10 60 0';
    const { viewport, elements } = scene(Array(5000).fill(curve));
    // A grid of 100 columns, 30 apart; each path is 60 wide, so neighbours overlap and a search
    // has several candidates.
    elements.forEach((element, i) => element.position.set((i % 100) * 30, Math.floor(i / 100) * 15));
    const search = (x: number, y: number) => {
      const point = at(x, y);
      // Converted once per search and passed along, not once for each of the 5,000 elements.
      const global = viewport.toGlobal(point);
      const begin = performance.now();
      const hits = elements.filter(element => distanceToDisplay(point, element, viewport, 4, global) < 4);
      // Makes sure that the time measured is that of a search which finds something.
      expect(hits.length).toBeGreaterThan(0);
      return performance.now() - begin;
    };
    const times = Array.from({ length: 30 }, (_, i) => search(500 + i * 20, 300 + i * 3)).sort((a, b) => a - b);
    // The least time is the search's own: other work on the machine only adds to it.
    expect(times[0]).toBeLessThan(5);
  });
});
