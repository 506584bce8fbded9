import type { PointLike } from '@/geometry/point';
import type { SceneNode } from '../scene';
import { calculateGroupOrientedBounds } from '../tools/transformer/measure';
import type { QCanvas } from './q-canvas';

/** What is open around and over a canvas, in pixels of the page. */
export interface Cover {
  /** How much panels beside the canvas have taken of its left side, and the strip above of its top. */
  left: number;
  top: number;
  /** A window over the canvas. */
  window?: { right: number; bottom: number };
}

interface Detour {
  by: PointLike;
  /** Where it has brought the drawing on the page: elsewhere, the user has moved or zoomed it since. */
  place: PointLike & { scaled: number };
  /** What it was made for. */
  cover: Cover;
  origin: PointLike;
}
const detours = new WeakMap<QCanvas, Detour>();

/** Screen pixels between what comes out and what has covered it. */
const ROOM = 12;

/**
 * What is worked on comes out from below whatever has opened: the selection, and the upper left corner of the work area.
 * The view moves as little as that needs, and returns when there is nothing over it any more. `origin` is the canvas's own
 * corner on the page.
 */
export function uncoverDrawing(canvas: QCanvas, cover: Cover, former: Cover, origin: PointLike): void {
  const { viewport } = canvas;
  const now = placeOnPage(canvas, origin);
  const last = detours.get(canvas);
  const isUntouched = last && (['x', 'y', 'scaled'] as const).every(key => Math.abs(last.place[key] - now[key]) < 0.01);
  // What the user has put below an open window stays there, also when that gets longer.
  const hasOnlyGrown = cover.window && former.window && cover.left === former.left && cover.top === former.top;
  if (hasOnlyGrown && last && !isUntouched) return;
  const before = isUntouched ? last.by : { x: 0, y: 0 };

  const by = findDetour(canvas, before, cover, former, origin);
  if (by.x !== before.x || by.y !== before.y)
    viewport.updatePosition(viewport.x + by.x - before.x, viewport.y + by.y - before.y);
  detours.set(canvas, { by, place: placeOnPage(canvas, origin), cover, origin });
}

/**
 * How far the view has to be from its own place, where it is `before` from that now. Covers and the canvas's corner
 * `origin` are measured from the corner of the page, all that is compared here from the corner of the canvas.
 */
function findDetour(canvas: QCanvas, before: PointLike, cover: Cover, former: Cover, origin: PointLike): PointLike {
  const { viewport } = canvas;
  const ruler = thicknessOfRuler(canvas);
  const work = boundsOfWork(canvas, before);
  const by = { ...before };
  if (cover.top !== former.top) by.y = work.isSelection ? wayOut(work.top, ruler, ruler - cover.top) : 0;
  if (cover.left !== former.left || cover.window !== former.window) {
    const wayRight = (x: number, y: number) => {
      const isBelowWindow = !cover.window || y + by.y > cover.window.bottom - origin.y;
      const edge = isBelowWindow ? ruler : cover.window!.right - origin.x;
      return wayOut(x, edge, ruler - cover.left);
    };
    by.x = wayRight(work.left, work.top);
    // The work area itself lies beside what has opened, unless that would push the selection out.
    const corner = wayRight(viewport.x - before.x, viewport.y - before.y);
    if (work.right + corner < viewport.screenWidth) by.x = Math.max(by.x, corner);
  }
  return by;
}

/**
 * A canvas comes into the page. What is open there may have come or gone while another one was in front; the first time,
 * the canvas will be fitted into what that leaves.
 */
export function meetCover(canvas: QCanvas, cover: Cover, origin: PointLike): void {
  const last = detours.get(canvas);
  if (last) uncoverDrawing(canvas, cover, last.cover, origin);
  else detours.set(canvas, { by: { x: 0, y: 0 }, place: placeOnPage(canvas, origin), cover, origin });
}

/** The view was fitted anew; what lies over it is still there. */
export function uncoverFittedDrawing(canvas: QCanvas): void {
  const detour = detours.get(canvas);
  if (!detour) return;
  const { cover, origin } = detour;
  // It lies in the middle of what a panel beside it has left, and will return to the middle of all.
  const by = { x: cover.left / 2, y: 0 };
  detours.set(canvas, { ...detour, by, place: placeOnPage(canvas, origin) });
  uncoverDrawing(canvas, cover, { ...cover, window: undefined }, origin);
}

const placeOnPage = ({ viewport: { x, y, scaled } }: QCanvas, origin: PointLike) => ({
  x: origin.x + x,
  y: origin.y + y,
  scaled,
});

/**
 * The view moves as little as it takes to see what was just added: people scroll away, and what comes lies elsewhere.
 * `share` is how much of it has to be in sight already for the view to stay.
 */
export function bringIntoView(canvas: QCanvas, added: readonly SceneNode[], share = 1): void {
  if (!added.length) return;
  const { topLeft, bottomRight } = calculateGroupOrientedBounds(added, 0);
  const ruler = thicknessOfRuler(canvas);
  const { screenWidth, screenHeight, x, y } = canvas.viewport;
  const byX = wayIn(topLeft.x, bottomRight.x, ruler, screenWidth, share);
  const byY = wayIn(topLeft.y, bottomRight.y, ruler, screenHeight, share);
  if (byX || byY) canvas.viewport.updatePosition(x + byX, y + byY);
}

function wayIn(start: number, end: number, from: number, to: number, share: number): number {
  const seen = Math.min(end, to) - Math.max(start, from);
  // Of something larger than the view no more can be seen than fills it.
  if (seen >= 0 && seen >= share * Math.min(end - start, to - from)) return 0;
  if (end - start > to - from - 2 * ROOM) return (from + to - start - end) / 2;
  return start < from ? from + ROOM - start : to - ROOM - end;
}

/** How far something that begins at `start` has to move, if it was in sight before the view's edge came nearer. */
const wayOut = (start: number, edge: number, formerEdge: number): number =>
  edge > formerEdge && start >= formerEdge ? Math.max(0, edge + ROOM - start) : 0;

/** The rulers at the left and at the top are equally thick. `offsetY` also holds other margins. */
const thicknessOfRuler = ({ viewport }: QCanvas): number => viewport.offsetX;

/** Where it would lie on the canvas without the detour. */
function boundsOfWork({ selected, viewport }: QCanvas, { x, y }: PointLike) {
  // Nodes are edited in a layer of their own.
  const elements = selected.length ? selected : (viewport.tempLayer?.children ?? []);
  const isSelection = elements.length > 0;
  const { topLeft, bottomRight } = isSelection
    ? calculateGroupOrientedBounds(elements, 0)
    : { topLeft: viewport.position, bottomRight: viewport.position };
  return { isSelection, left: topLeft.x - x, top: topLeft.y - y, right: bottomRight.x - x };
}
