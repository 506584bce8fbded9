import type { PointLike } from '@/geometry/point';
import type { SceneElement } from '../../../contracts';
import { isRightButton, type SceneNode, type ScenePointerEvent } from '../../../scene';
import { afterEvent } from './text-area';
import type { TextEditPlugin } from './text-edit-plugin';

/** What the pointer does during one edit: it places the caret and selects, or ends the edit by a press elsewhere. */
export class TextEditPointer {
  /** A press beside the text, which then means what lies there. */
  endingPress: { point: PointLike; rightClick: boolean } | undefined;
  /** The press that opened the edit reaches it, too. */
  readonly #openedAt = performance.now();
  /** The second press of a double click comes after the gesture, and leaves its selection alone. */
  #allSelectedAt = -1;
  #isPressed = false;
  #drag: { anchor: number; cursor: string | undefined } | undefined;

  constructor(private readonly plugin: TextEditPlugin) {}

  get isDragging(): boolean {
    return !!this.#drag;
  }

  onDown(event: ScenePointerEvent): void {
    const { plugin } = this;
    if (event.originalEvent.timeStamp <= this.#openedAt) return;
    const rightClick = isRightButton(event);
    if (event.target === (plugin.viewport as SceneNode)) {
      event.stopPropagation();
      this.endingPress = { point: event.getLocalPosition(plugin.viewport), rightClick };
      afterEvent('pointerdown', () => plugin.canvas.backToSelecting());
      return;
    }
    if (event.target === plugin.display?.frame && !rightClick) {
      this.#moveText(event);
      return;
    }
    this.#isPressed = event.originalEvent.timeStamp !== this.#allSelectedAt;
    if (rightClick) return;
    // The press has taken the focus away.
    setTimeout(() => plugin.focusArea());
    if (this.#isPressed) this.#placeCaret(event);
  }

  /** The frame around the text is that of a selection, and is dragged like one. */
  #moveText(event: ScenePointerEvent): void {
    const { canvas, transformer, activeTarget } = this.plugin;
    const text = activeTarget as SceneElement;
    afterEvent('pointerdown', () => {
      canvas.backToSelecting();
      if (text.destroyed) return;
      canvas.pick(text, true);
      transformer.grasp(event);
    });
  }

  #placeCaret({ global, shiftKey }: ScenePointerEvent): void {
    const { plugin } = this;
    const hit = plugin.findCharIndexByPoint(global)?.charIndex;
    if (hit === undefined) return;
    const { selectionStart: start, selectionEnd: end } = plugin;
    if (!shiftKey) plugin.setSelection(hit, hit, plugin.selectionDirection);
    else if (Math.abs(hit - start) <= Math.abs(hit - end)) plugin.setSelection(hit, end);
    else plugin.setSelection(start, hit);
  }

  onMove(event: ScenePointerEvent, viewport?: { cursor?: string }): void {
    const { plugin } = this;
    if (!this.#isPressed) return;
    if (!this.#drag) {
      this.#drag = { anchor: plugin.selectionStart, cursor: plugin.viewport.cursor };
      if (viewport) viewport.cursor = 'text';
      return;
    }
    const hit = plugin.findCharIndexByPoint(event.global)?.charIndex;
    if (hit === undefined) return;
    const { anchor } = this.#drag;
    plugin.setSelection(anchor, hit, hit > anchor ? 'forward' : hit < anchor ? 'backward' : 'none');
  }

  onUp(): void {
    this.#isPressed = false;
    if (this.#drag) this.plugin.viewport.cursor = this.#drag.cursor;
    this.#drag = undefined;
  }

  readonly selectAll = ({ originalEvent }: ScenePointerEvent) => {
    this.#allSelectedAt = originalEvent.timeStamp;
    this.plugin.setSelection(0, this.plugin.value.length);
  };
}
