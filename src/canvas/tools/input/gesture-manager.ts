/*
 * Follows the pressed pointers and has each event measured and judged for the node it hit.
 * `processPointer` updates the list and builds the input, `processInput` completes it from the
 * shared sequence, and `recognize` lets the recognisers emit on the node. The sequence lasts from
 * the first press to the last release.
 */
import type { SceneNode, ScenePointerEvent, SourcePointerEvent } from '../../scene';
import { computeInput, InputType, inputTypeOf, isEnding, newSequence, type GestureInput } from './gesture-input';
import {
  DoubleClickRecognizer,
  LongPressRecognizer,
  PanRecognizer,
  PinchRecognizer,
  TwoFingerTapRecognizer,
  type GestureRecognizer,
} from './gesture-recognizers';

/** Keeps the pointers that are down and feeds every pointer event to the recognisers. */
export class GestureManager {
  /**
   * Inputs hold this very array, not a copy, so an input kept for later shows the pointers of that
   * later time.
   */
  readonly pointers: SourcePointerEvent[] = [];
  readonly recognizers: GestureRecognizer<any>[] = [
    new TwoFingerTapRecognizer(),
    new LongPressRecognizer(),
    new DoubleClickRecognizer(),
    new PinchRecognizer(),
    new PanRecognizer(),
  ];
  sequence = newSequence();

  /** When the hand acted, however late the page gets to hear of it. */
  constructor(private readonly timeOf = ({ timeStamp }: SourcePointerEvent) => timeStamp) {}

  /** Once for each node that the event hit, innermost first. */
  processPointer(interactionEvent: ScenePointerEvent, target: SceneNode): void {
    const event = interactionEvent.originalEvent;
    const type = inputTypeOf(event.type);
    let index = this.pointers.findIndex(({ pointerId }) => pointerId === event.pointerId);
    // Only a press adds a pointer, and for a mouse or pen only with the main button. Hovering and
    // other buttons therefore stop at the return below.
    if (index < 0 && type === InputType.START && (event.button === 0 || event.pointerType === 'touch'))
      index = this.pointers.push(event) - 1;
    if (index < 0) return;
    this.pointers[index] = event;
    const others = this.pointers.length - 1;
    interactionEvent.target = interactionEvent.currentTarget = target;
    this.processInput({
      pointers: this.pointers,
      changedPointers: [event],
      pointerType: event.pointerType,
      eventType: type,
      srcEvent: event,
      interactionEvent,
      displayObject: target,
      isFirst: type === InputType.START && others === 0,
      isFinal: isEnding(type) && others === 0,
      deltaX: 0,
      deltaY: 0,
    } as GestureInput);
    // Removed only after the recognisers have run, because the release must still be measured with
    // its pointer. For an outer node of the same event the pointer is then unknown.
    if (isEnding(type)) this.pointers.splice(index, 1);
  }

  processInput(input: GestureInput): void {
    if (input.isFirst) this.sequence = newSequence();
    computeInput(input, this.sequence, this.timeOf(input.srcEvent));
    this.recognize(input);
    this.sequence.prevInput = input;
  }

  recognize(input: GestureInput): void {
    for (const recognizer of this.recognizers) recognizer.recognize(input);
  }
}
