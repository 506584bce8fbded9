/*
 * Turns the pointers that are down into measurements: centre, way gone, speed, direction, scale
 * and rotation. `computeInput` fills a half-built input in place and keeps in the sequence what
 * later inputs are compared with. Its order matters: the snapshots come before the reference
 * centre, and the deltas before the velocities that divide them by time. The caller stores the
 * finished input as `prevInput` afterwards, since the next call reads its deltas and event type.
 * Times are in milliseconds and ways in pixels.
 */
import type { PointLike } from '@/geometry/point';
import type { SceneNode, ScenePointerEvent, SourcePointerEvent } from '../../scene';

/**
 * Each value is a bit of its own, so that one mask can test for several types, as `isEnding` does:
 * `END` is 4, and 4 & 12 is not zero, while `MOVE` gives 2 & 12 = 0.
 */
export const InputType = { START: 1, MOVE: 2, END: 4, CANCEL: 8 } as const;
const Direction = { NONE: 1, LEFT: 2, RIGHT: 4, UP: 8, DOWN: 16 } as const;

const INPUT_TYPES: Record<string, number> = {
  pointerdown: InputType.START,
  pointermove: InputType.MOVE,
  pointerup: InputType.END,
};

/**
 * Case and the first "ms" are dropped, so "MSPointerDown" is found as "pointerdown". A type that
 * is not in the table, "pointercancel" among them, counts as `CANCEL`.
 */
export const inputTypeOf = (eventType: string): number =>
  INPUT_TYPES[eventType.toLowerCase().replace('ms', '')] ?? InputType.CANCEL;

export const isEnding = (type: number) => (type & (InputType.END | InputType.CANCEL)) !== 0;

/** One pointer event as the recognisers see it. */
export interface GestureInput {
  /** The pointers that are down, each as its latest event. */
  pointers: SourcePointerEvent[];
  changedPointers: SourcePointerEvent[];
  pointerType: string;
  eventType: number;
  srcEvent: SourcePointerEvent;
  interactionEvent: ScenePointerEvent;
  /** Gesture events are emitted on it. */
  displayObject: SceneNode | null;
  timeStamp: number;
  deltaTime: number;
  center: PointLike;
  /** Degrees, and pixels, from the centre at the sequence's beginning. */
  angle: number;
  distance: number;
  deltaX: number;
  deltaY: number;
  offsetDirection: number;
  overallVelocityX: number;
  overallVelocityY: number;
  overallVelocity: number;
  velocityX: number;
  velocityY: number;
  velocity: number;
  direction: number;
  scale: number;
  deltaScale: number;
  rotation: number;
  /**
   * The most pointers that were down at once in this sequence. It does not fall when a finger
   * lifts, so the last release still tells how many took part.
   */
  maxPointers: number;
  isFirst: boolean;
  isFinal: boolean;
}

type Snapshot = Pick<GestureInput, 'timeStamp' | 'center' | 'deltaX' | 'deltaY'> & { points: PointLike[] };

/** What is remembered from the first pointer that goes down until the last one leaves. */
export interface GestureSequence {
  firstInput?: Snapshot;
  /**
   * Set when a second finger joins and dropped once one is left, so a finger that comes back
   * starts a new comparison for scale and rotation.
   */
  firstMultiple?: Snapshot;
  prevInput?: GestureInput;
  prevScale: number;
  offsetDelta: PointLike;
  prevDelta: PointLike;
  lastInterval?: GestureInput;
}

export const newSequence = (): GestureSequence => ({
  prevScale: 1,
  offsetDelta: { x: 0, y: 0 },
  prevDelta: { x: 0, y: 0 },
});

const pointsOf = (pointers: readonly SourcePointerEvent[]): PointLike[] =>
  pointers.map(({ clientX, clientY }) => ({ x: Math.round(clientX), y: Math.round(clientY) }));

function centerOf(points: readonly PointLike[]): PointLike {
  const sum = points.reduce((total, { x, y }) => ({ x: total.x + x, y: total.y + y }), { x: 0, y: 0 });
  return { x: Math.round(sum.x / (points.length || 1)), y: Math.round(sum.y / (points.length || 1)) };
}

function directionOf(dx: number, dy: number): number {
  if (dx === dy) return Direction.NONE;
  if (Math.abs(dx) >= Math.abs(dy)) return dx < 0 ? Direction.LEFT : Direction.RIGHT;
  return dy < 0 ? Direction.UP : Direction.DOWN;
}

const angleOf = (a: PointLike, b: PointLike) => (Math.atan2(b.y - a.y, b.x - a.x) * 180) / Math.PI;
const distanceOf = (a: PointLike, b: PointLike) => Math.hypot(b.x - a.x, b.y - a.y);
/**
 * Compares sizes but keeps the sign: -3 and 2 give -3.
 */
const larger = (x: number, y: number) => (Math.abs(x) > Math.abs(y) ? x : y);
/**
 * The first input of a sequence has no time behind it, and must give 0 instead of NaN.
 */
const rate = (delta: number, time: number) => (time ? delta / time : 0);

/** Fills in what follows from the pointers and the sequence so far. */
export function computeInput(input: GestureInput, sequence: GestureSequence, now: number): void {
  const points = pointsOf(input.pointers);
  input.timeStamp = now;
  input.center = centerOf(points);
  const snapshot = (): Snapshot => ({
    points,
    timeStamp: now,
    center: input.center,
    deltaX: input.deltaX,
    deltaY: input.deltaY,
  });
  sequence.firstInput ??= snapshot();
  if (points.length > 1) sequence.firstMultiple ??= snapshot();
  else if (points.length === 1) sequence.firstMultiple = undefined;

  const { firstInput, firstMultiple, prevInput } = sequence;
  // With two fingers the reference is their centre when the second landed. For presses at x = 0
  // and x = 50 that is 25, so the second press has distance 0; measured from the first press it
  // would be 25, too far for a two-finger tap.
  const reference = (firstMultiple ?? firstInput).center;
  input.deltaTime = now - firstInput.timeStamp;
  input.angle = angleOf(reference, input.center);
  input.distance = distanceOf(reference, input.center);

  // The way already gone counts on when a finger is added or lifted.
  if (input.eventType === InputType.START || prevInput?.eventType === InputType.END) {
    // Adding or lifting a finger makes the centre jump. If one finger went from 0 to 30 and a
    // second lands at 130, the centre is 80: 30 is kept as the way gone and 80 becomes the new
    // origin, so `deltaX` stays 30.
    sequence.prevDelta = { x: prevInput?.deltaX ?? 0, y: prevInput?.deltaY ?? 0 };
    sequence.offsetDelta = input.center;
  }
  input.deltaX = sequence.prevDelta.x + input.center.x - sequence.offsetDelta.x;
  input.deltaY = sequence.prevDelta.y + input.center.y - sequence.offsetDelta.y;
  input.offsetDirection = directionOf(input.deltaX, input.deltaY);
  input.overallVelocityX = rate(input.deltaX, input.deltaTime);
  input.overallVelocityY = rate(input.deltaY, input.deltaTime);
  input.overallVelocity = larger(input.overallVelocityX, input.overallVelocityY);

  const start = firstMultiple?.points;
  const pinching = start && points.length > 1;
  // Only the first two fingers count. Starting 50 apart and now 100 apart gives 2; the fallback to
  // 1 prevents a division by zero when both began on one point.
  input.scale = pinching ? distanceOf(points[0], points[1]) / (distanceOf(start[0], start[1]) || 1) : 1;
  input.rotation = pinching ? angleOf(points[1], points[0]) - angleOf(start[1], start[0]) : 0;
  input.deltaScale = input.scale - sequence.prevScale;
  sequence.prevScale = input.scale;
  input.maxPointers = Math.max(points.length, prevInput?.maxPointers ?? 0);
  computeInterval(input, sequence);
}

function computeInterval(input: GestureInput, sequence: GestureSequence): void {
  const last = sequence.lastInterval ?? input;
  const time = input.timeStamp - last.timeStamp;
  // Speed is measured anew only after more than 25 ms, and inputs in between repeat the last
  // result. With a move every 16 ms the second one measures, over 32 ms. The first input is
  // compared with itself, which gives speed 0 and makes it the start of the next interval.
  if (input.eventType !== InputType.CANCEL && (time > 25 || last.velocity === undefined)) {
    const dx = input.deltaX - last.deltaX;
    const dy = input.deltaY - last.deltaY;
    input.velocityX = rate(dx, time);
    input.velocityY = rate(dy, time);
    input.velocity = larger(input.velocityX, input.velocityY);
    input.direction = directionOf(dx, dy);
    sequence.lastInterval = input;
    return;
  }
  input.velocityX = last.velocityX;
  input.velocityY = last.velocityY;
  input.velocity = last.velocity;
  input.direction = last.direction;
}
