/*
 * Checks how the view gives way to panels, strips and windows that cover the drawing, and how it
 * returns when they close. The tests measure the drawing's corner on the page, because the
 * canvas's own corner moves when a panel opens. The helper open plays the part of the page: it
 * shifts the canvas, reports the new cover together with the former one, and remembers it for the
 * next call. The shared cover therefore has to match what the canvas was last told.
 */
import { beforeEach, expect, it } from 'vitest';
import type { QCanvas } from './q-canvas';
import { createTestCanvas, shapeRecord } from './testing/test-canvas';
import { bringIntoView, meetCover, uncoverDrawing, type Cover } from './uncover';

/** On the page the canvas begins beside the tools and below the bar. */
const [LEFT, TOP, RULER] = [69, 48, 20];
const NOTHING: Cover = { left: 0, top: 0 };
let canvas: QCanvas;
let cover: Cover;

beforeEach(() => {
  canvas = createTestCanvas({ viewportConfig: { worldWidth: 400, worldHeight: 300, offsetX: RULER } });
  canvas.viewport.position.set(60, 70);
  cover = NOTHING;
});

/** Panels push the canvas aside, under a drawing that stays where it is on the page. */
function open(next: Cover): void {
  // The canvas's corner goes right by what the panel takes, so the viewport goes left by as much.
  // With a panel of 240, x falls from 60 to -180, and the corner stays at 69 + 240 - 180 = 129 on
  // the page until uncoverDrawing moves it.
  canvas.viewport.position.x -= next.left - cover.left;
  canvas.viewport.position.y -= next.top - cover.top;
  uncoverDrawing(canvas, next, cover, { x: LEFT + next.left, y: TOP + next.top });
  cover = next;
}
const drawingOnPage = () => [LEFT + cover.left + canvas.viewport.x, TOP + cover.top + canvas.viewport.y];
const start = [LEFT + 60, TOP + 70];

// The panel leaves the corner at -180 on the canvas. It has to reach ruler plus room, 20 + 12 =
// 32, which is 341 on the page. The first window ends at 420, so 12 pixels of room give 432. The
// second ends at 100, above the drawing's top at 118, and so moves nothing.
it.each<[string, Cover, number[]]>([
  ['a panel beside the canvas', { left: 240, top: 0 }, [LEFT + 240 + RULER + 12, start[1]]],
  ['a window over its corner', { left: 0, top: 0, window: { right: 420, bottom: 400 } }, [432, start[1]]],
  ['a window above the drawing', { left: 0, top: 0, window: { right: 420, bottom: 100 } }, start],
])('brings the corner of the work area out from below %s, and back', (_name, next, expected) => {
  open(next);
  expect(drawingOnPage()).toEqual(expected);
  open(NOTHING);
  expect(drawingOnPage()).toEqual(start);
});

it('moves down for the strip only what is selected and hidden by it, and never wanders', () => {
  canvas.importDisplayJSON([shapeRecord('a', { y: 10 }), shapeRecord('b', { y: 200 })]);
  for (const [id, y] of [
    ['a', TOP + 84 + RULER + 12 - 10],
    ['b', start[1]],
  ] as const)
    for (let i = 0; i < 3; i++) {
      canvas.updateSelectedByIds([id]);
      open({ left: 0, top: 84 });
      expect(drawingOnPage()).toEqual([start[0], y]);
      canvas.clearSelected();
      open(NOTHING);
      expect(drawingOnPage()).toEqual(start);
    }
});

it('returns when a panel was closed in front of another canvas', () => {
  open({ left: 240, top: 0 });
  // The panel's 240 pixels go back to the canvas without uncoverDrawing being told. meetCover has
  // to find the change by comparing with the cover it kept.
  canvas.viewport.position.x += 240;
  cover = NOTHING;
  meetCover(canvas, cover, { x: LEFT, y: TOP });
  expect(drawingOnPage()).toEqual(start);
});

it('stays where the user has moved the drawing meanwhile', () => {
  open({ left: 240, top: 0 });
  // Five pixels are far beyond the tolerance of 0.01, so the detour no longer counts as untouched
  // and is not taken back.
  canvas.viewport.updatePosition(canvas.viewport.x + 5, canvas.viewport.y);
  const moved = drawingOnPage();
  open(NOTHING);
  expect(drawingOnPage()).toEqual(moved);
});

it('follows a window that gets longer, unless the user has moved the drawing below it', () => {
  const window = (bottom: number): Cover => ({ left: 0, top: 0, window: { right: 420, bottom } });
  open(window(100));
  open(window(400));
  expect(drawingOnPage()).toEqual([432, start[1]]);
  // This puts the corner at 132 on the page, below the window. Since the user put it there, a
  // longer window must not bring it out again.
  canvas.viewport.updatePosition(canvas.viewport.x - 300, canvas.viewport.y);
  const moved = drawingOnPage();
  open(window(500));
  open(NOTHING);
  expect(drawingOnPage()).toEqual(moved);
});

it('brings the drawing out again after the window has changed its size', () => {
  open({ left: 0, top: 0, window: { right: 420, bottom: 400 } });
  canvas.app.resize(1000, 700);
  expect(drawingOnPage()[0]).toBe(432);
  open(NOTHING);
  open({ left: 240, top: 0 });
  // The panel leaves 760 of the 1000 pixels. The drawing is fitted into the middle of those, so
  // closing the panel moves it left by half the panel's width, 240 / 2 = 120.
  canvas.app.resize(760, 700);
  const middle = drawingOnPage()[0];
  open(NOTHING);
  expect(drawingOnPage()[0]).toBeCloseTo(middle - 120);
});

it('brings a canvas that was made beside an open panel into the middle when the panel closes', () => {
  const createBeside = (panel: Cover) => {
    canvas = createTestCanvas({ viewportConfig: { worldWidth: 400, worldHeight: 300, offsetX: RULER } });
    cover = panel;
    // This first meeting only notes the cover and moves nothing. The resize that follows needs
    // that note to count half the panel as a detour.
    meetCover(canvas, cover, { x: LEFT + cover.left, y: TOP });
    canvas.app.resize(1000 - cover.left, 700);
    // A machine gives it the size of its work area a moment later.
    canvas.resizeViewport({ viewportWidth: 300, viewportHeight: 200 });
  };
  createBeside(NOTHING);
  const middleOnPage = () => drawingOnPage()[0] + (canvas.viewport.worldWidth * canvas.viewport.scaled) / 2;
  const middle = middleOnPage();
  createBeside({ left: 240, top: 0 });
  open(NOTHING);
  expect(middleOnPage()).toBeCloseTo(middle);
});

it('keeps the drawing out from below a window when it is fitted into the view', () => {
  canvas.importDisplayJSON([shapeRecord('a', { x: 5, y: 5 })]);
  const window = { right: 420, bottom: 400 };
  for (const fit of [() => canvas.setViewportToFit(), () => canvas.setDisplaysToFit('all')]) {
    fit();
    const fitted = drawingOnPage().map(Math.round);
    open({ left: 0, top: 0, window });
    fit();
    canvas.updateSelectedByIds(['a']);
    // worldTransform is measured from the canvas's corner, while the window's edge is measured on
    // the page, hence LEFT.
    expect(LEFT + canvas.selected[0].worldTransform.tx).toBeGreaterThan(window.right);
    canvas.clearSelected();
    open(NOTHING);
    expect(drawingOnPage().map(Math.round)).toEqual(fitted);
  }
});

it.each([
  ['above and beside the view', [-900, -900], [RULER + 12, RULER + 12]],
  ['below the view', [60, 650], [60, 600 - 12 - 10]],
  ['in sight', [200, 100], [200, 100]],
])('shows what was added %s', (_name, [x, y], expected) => {
  // The table gives places on the canvas. The viewport stands at (60, 70), so that much is taken
  // off to get the record's own coordinates.
  canvas.importDisplayJSON([shapeRecord('a', { x: x - 60, y: y - 70 })]);
  const [added] = canvas.getInteractiveElements();
  bringIntoView(canvas, [added]);
  const { tx, ty } = added.worldTransform;
  expect([tx, ty].map(Math.round)).toEqual(expected);
});
