/*
 * Decides from measured inputs whether a gesture begins, goes on or ends. The base class calls
 * `process` for a state, stores it and emits the event that belongs to it on the node. The
 * recognisers run independently, so one does not hold back another. What they remember between
 * inputs is either in their own fields or in the measurements, such as `maxPointers`.
 */
import type { PointLike } from '@/geometry/point';
import { InputType, type GestureInput } from './gesture-input';

const GestureState = { POSSIBLE: 1, BEGAN: 2, CHANGED: 4, ENDED: 8, CANCELLED: 16, FAILED: 32 } as const;

/**
 * The keys are the values of `GestureState`. `POSSIBLE` and `FAILED` have no entry, and so emit
 * nothing.
 */
const SUFFIXES: Record<number, string> = { 2: 'start', 4: 'move', 8: 'end', 16: 'cancel' };

/**
 * Watches the inputs for one gesture. On the node under the pointer it emits "<name>-start", "-move", "-end" and "-cancel",
 * and "<name>" alone once the gesture is complete; listeners get the pointer event and the input.
 */
export abstract class GestureRecognizer<Options extends { event: string } = { event: string }> {
  state: number = GestureState.POSSIBLE;

  constructor(readonly options: Options) {}

  protected abstract process(input: GestureInput): number;

  recognize(input: GestureInput): void {
    const finished = GestureState.ENDED | GestureState.CANCELLED | GestureState.FAILED;
    // `FAILED` means only that this input has nothing to report. The recogniser is asked again at
    // the next one, which is how a long press can begin, fail on each move and still end.
    if (this.state & finished) this.state = GestureState.POSSIBLE;
    // The recogniser and its listeners get an object that inherits from the input, so a property
    // they set does not reach the next recogniser or the stored `prevInput`.
    const view: GestureInput = Object.create(input);
    this.state = this.process(view);
    if (SUFFIXES[this.state]) this.emit(view);
  }

  emit(input: GestureInput): void {
    const { displayObject, interactionEvent } = input;
    if (!displayObject) return;
    const { event } = this.options;
    displayObject.emit(`${event}-${SUFFIXES[this.state]}`, interactionEvent, input);
    if (this.state === GestureState.ENDED) displayObject.emit(event, interactionEvent, input);
  }

  reset(): void {}
}

export class TwoFingerTapRecognizer extends GestureRecognizer {
  constructor(readonly limits = { pointers: 2, time: 300, threshold: 9 }) {
    super({ event: 'TWO_FINGER_TAP' });
  }

  protected process(input: GestureInput): number {
    const { pointers, time, threshold } = this.limits;
    // Counted from the first finger's press, so both presses and both releases have to fit into
    // the time.
    const quick = input.deltaTime < time;
    if (
      input.eventType === InputType.START &&
      input.pointers.length === pointers &&
      input.distance < threshold &&
      quick
    )
      return GestureState.BEGAN;
    const still = Math.abs(input.deltaX) < threshold && Math.abs(input.deltaY) < threshold;
    return input.isFinal && input.maxPointers === pointers && still && quick ? GestureState.ENDED : GestureState.FAILED;
  }
}

export class LongPressRecognizer extends GestureRecognizer {
  constructor(readonly limits = { pointers: 1, time: 1000, threshold: 9 }) {
    super({ event: 'LONG_PRESS' });
  }

  protected process(input: GestureInput): number {
    const { pointers, time, threshold } = this.limits;
    if (input.eventType === InputType.START && input.pointers.length === pointers && input.distance < threshold)
      return GestureState.BEGAN;
    // No timer runs: the gesture is complete at the release, not when the time is reached. With
    // the default limits a release after 1200 ms counts and one after 800 ms does not.
    const held = input.isFinal && input.maxPointers === pointers && input.deltaTime >= time;
    return held ? GestureState.ENDED : GestureState.FAILED;
  }
}

export class DoubleClickRecognizer extends GestureRecognizer {
  /**
   * Makes the pause before the very first press infinite, so it cannot be the second of a pair.
   */
  #pressedAt = -Infinity;
  #pressCenter: PointLike | null = null;

  constructor(readonly limits = { longest: 300, shortest: 16, distance: 8 }) {
    super({ event: 'DOUBLE_CLICK' });
  }

  protected process({ eventType, timeStamp, center }: GestureInput): number {
    if (eventType !== InputType.START) return GestureState.FAILED;
    const { longest, shortest, distance } = this.limits;
    const pause = timeStamp - this.#pressedAt;
    const before = this.#pressCenter;
    const near = before !== null && Math.hypot(center.x - before.x, center.y - before.y) < distance;
    // Remembered after a hit as well: of three presses 200 ms apart, the second and the third each
    // complete a double click.
    this.#pressedAt = timeStamp;
    this.#pressCenter = center;
    // The lower limit also matters because one press arrives once per node hit. For an outer node
    // the time is the same, the pause is 0, and the press is not taken for its own repetition.
    return pause > shortest && pause < longest && near ? GestureState.ENDED : GestureState.FAILED;
  }
}

interface TwoFingerLimits {
  event: string;
  angle: number;
  distance: number;
  /**
   * How many fitting inputs it takes before the gesture begins.
   */
  dithering: number;
}

/** Two fingers that move on together; which direction counts is up to the gesture. */
abstract class TwoFingerRecognizer extends GestureRecognizer<TwoFingerLimits> {
  #changing = false;
  #count = 0;

  protected abstract fits(awayFromAxis: number): boolean;

  protected process(input: GestureInput): number {
    if (input.pointers.length === 2 && !input.isFinal) {
      // Degrees to the nearest horizontal or vertical, from 0 to 45: an angle of 100 is 10 away
      // from 90. With their present limits a pan takes up to 5 and a pinch more than 20, so 10
      // suits neither.
      const awayFromAxis = Math.abs(input.angle - Math.round(input.angle / 90) * 90);
      if (input.eventType !== InputType.MOVE || !this.fits(awayFromAxis) || input.distance <= this.options.distance)
        return GestureState.FAILED;
      // Counts inputs, not events, so a move that hits two nodes adds two. Inputs that don't fit
      // leave the count as it is; it returns to 0 with the last release.
      this.#count++;
      if (this.#count < this.options.dithering) return GestureState.FAILED;
      this.#changing = true;
      return this.#count === this.options.dithering ? GestureState.BEGAN : GestureState.CHANGED;
    }
    // With one finger left the gesture is still open; it ends when that one goes too.
    if (!input.isFinal) return GestureState.FAILED;
    const changed = this.#changing;
    this.#changing = false;
    this.#count = 0;
    return changed ? GestureState.ENDED : GestureState.FAILED;
  }
}

export class PanRecognizer extends TwoFingerRecognizer {
  constructor() {
    super({ event: 'PAN', angle: 5, distance: 5, dithering: 5 });
  }
  protected fits(awayFromAxis: number): boolean {
    return awayFromAxis <= this.options.angle;
  }
}

export class PinchRecognizer extends TwoFingerRecognizer {
  constructor() {
    super({ event: 'PINCH', angle: 20, distance: 5, dithering: 5 });
  }
  protected fits(awayFromAxis: number): boolean {
    return awayFromAxis > this.options.angle;
  }
}
