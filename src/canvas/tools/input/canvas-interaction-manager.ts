import type { PointLike } from '@/geometry/point';
import { SceneInteraction, ScenePointerEvent, type SourcePointerEvent } from '../../scene';
import { GestureManager } from './gesture-manager';

/** A pointer that is pressed: its button, and the last event that told where it is. */
interface Held {
  button: number;
  event: PointerEvent;
  /** The press has done its work: neither it nor its release reach the scene. */
  isSpent?: boolean;
}

/** The longest that systems wait for the second click, and how far a hand moves meanwhile, in pixels. */
const DOUBLE_CLICK = { time: 500, way: 5 };
const isSecondHalf = (first: PointerEvent | undefined, { timeStamp, clientX, clientY, pointerType }: PointerEvent) =>
  first?.pointerType === pointerType &&
  timeStamp - first.timeStamp < DOUBLE_CLICK.time &&
  Math.hypot(clientX - first.clientX, clientY - first.clientY) <= DOUBLE_CLICK.way;

/** They change what a drag does. */
const MODIFIERS = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta'];

/**
 * Brings the page's pointer events to one canvas. Moves reach the scene once a frame, always the latest, and none is lost:
 * a press or release first delivers the move that still waits. Gestures see every event at once, for their timing.
 */
export class CanvasInteractionManager extends SceneInteraction {
  readonly pointerManager = new GestureManager();
  /** The move that waits for the next frame. */
  lastEvent: PointerEvent | null = null;
  #frame = 0;
  #view: HTMLElement | null = null;
  #listening: AbortController | undefined;
  /** Pointers pressed on the canvas; others' moves and releases elsewhere on the page don't concern it. */
  readonly #down = new Map<number, Held>();
  /** The last move over the canvas, until the pointer leaves it. */
  #hover: PointerEvent | null = null;
  /** The last press, if it was beside the canvas. */
  #pressBeside?: PointerEvent;
  /** Whoever double-clicks what goes at the first click, like an entry of a menu, hits the canvas below with the second. */
  #stray?: PointerEvent;

  /** What the canvas does with the pointer now. A double click may change it, and then the press is over with that. */
  currentMode: () => unknown = () => undefined;

  /** Takes back what the pointer is doing; false when that is nothing. */
  cancelGesture: () => boolean = () => false;

  attach(view: HTMLElement): void {
    this.detach();
    this.#view = view;
    view.style.touchAction = 'none';
    const { signal } = (this.#listening = new AbortController());
    view.addEventListener('pointerdown', this.#onDown, { signal });
    view.addEventListener('pointerleave', this.#onLeave, { signal });
    // On the page: a drag goes on outside the canvas, and its release must be heard.
    const { defaultView: page } = view.ownerDocument;
    page?.addEventListener('pointerdown', this.#onDownAnywhere, { capture: true, signal });
    page?.addEventListener('pointermove', this.#onMove, { signal });
    page?.addEventListener('pointerup', this.#onUp, { signal });
    page?.addEventListener('pointercancel', this.#onCancel, { signal });
    page?.addEventListener('keydown', this.#onKeyDown, { capture: true, signal });
    page?.addEventListener('keyup', this.#onKeyUp, { signal });
  }

  detach(): void {
    this.clearFrame();
    this.#listening?.abort();
    this.#view = null;
  }

  destroy(): void {
    this.detach();
    this.root = null;
  }

  protected override configure(event: ScenePointerEvent): void {
    event.isInView = !this.#view || this.#view.contains(event.originalEvent.target as Node | null);
  }

  #positionOf({ clientX, clientY }: PointerEvent): PointLike {
    const box = this.#view!.getBoundingClientRect();
    return { x: clientX - box.left, y: clientY - box.top };
  }

  #isOverView(event: PointerEvent): boolean {
    return this.#view!.contains(event.target as Node | null);
  }

  // ---- pressing

  #onDownAnywhere = (event: PointerEvent) => {
    const isStray = this.#isOverView(event) && isSecondHalf(this.#pressBeside, event);
    this.#stray = isStray ? event : undefined;
    this.#pressBeside = isStray || !this.#isOverView(event) ? event : undefined;
  };

  #onDown = (event: PointerEvent) => {
    if (event === this.#stray) return;
    const held = this.#down.get(event.pointerId);
    if (held) this.#letGo(held);
    this.flushMove();
    const press: Held = { button: event.button, event };
    this.#down.set(event.pointerId, press);
    const mode = this.currentMode();
    this.feedGestures(event, this.#positionOf(event));
    press.isSpent = this.currentMode() !== mode;
    if (!press.isSpent) this.pointerDown(event, this.#positionOf(event));
  };

  #letGo({ button, event }: Held): void {
    const { pointerId, pointerType, isPrimary, clientX, clientY, shiftKey, ctrlKey, altKey, metaKey } = event;
    const pointer = { pointerId, pointerType, isPrimary, clientX, clientY, button, bubbles: true };
    this.#view?.dispatchEvent(new PointerEvent('pointerup', { ...pointer, shiftKey, ctrlKey, altKey, metaKey }));
  }

  // ---- moving

  #onMove = (event: PointerEvent) => {
    const pressed = this.#down.get(event.pointerId);
    // The button was released where the page didn't hear of it.
    if (pressed && event.pointerType === 'mouse' && !event.buttons) this.#letGo(pressed);
    this.#hover = this.#isOverView(event) ? event : null;
    const held = this.#down.get(event.pointerId);
    if (!this.#hover && !held) return;
    if (held) {
      held.event = event;
      this.feedGestures(event, this.#positionOf(event));
    }
    if (this.lastEvent && this.lastEvent.pointerId !== event.pointerId) this.flushMove();
    this.lastEvent = event;
    this.#frame ||= requestAnimationFrame(this.flushMove);
  };

  /** Brings the move that waits for the next frame to the scene now. */
  readonly flushMove = () => {
    const event = this.lastEvent;
    this.clearFrame();
    if (event && this.#view) this.pointerMove(event, this.#positionOf(event));
  };

  /** Forgets the move that waits for the next frame. */
  clearFrame(): void {
    if (this.#frame) cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    this.lastEvent = null;
  }

  #onUp = (event: PointerEvent) => {
    const isStray = this.#stray?.pointerId === event.pointerId;
    if (!this.#down.has(event.pointerId) && (isStray || !this.#isOverView(event))) return;
    this.flushMove();
    const press = this.#down.get(event.pointerId);
    this.#down.delete(event.pointerId);
    this.feedGestures(event, this.#positionOf(event));
    if (!press?.isSpent) this.pointerUp(event, this.#positionOf(event));
  };

  #onCancel = (event: PointerEvent) => {
    if (!this.#down.delete(event.pointerId)) return;
    this.clearFrame();
    this.feedGestures(event, this.#positionOf(event));
    this.pointerCancel(event, this.#positionOf(event));
  };

  #onLeave = (event: PointerEvent) => {
    if (!this.#down.has(event.pointerId)) this.pointerLeave(event, this.#positionOf(event));
  };

  // ---- keys

  /** A command meets the canvas at rest: what the pointer holds is let go, and is a step of its own. */
  #onKeyDown = (event: KeyboardEvent) => {
    const { key, repeat } = event;
    if (repeat || MODIFIERS.includes(key) || !this.#down.size) return;
    this.flushMove();
    if (key === 'Escape' && this.cancelGesture()) {
      // The key has done its work, also when it goes up: the selection stays.
      event.preventDefault();
      event.stopImmediatePropagation();
      this.#swallowRelease(key);
    }
    for (const held of [...this.#down.values()]) this.#letGo(held);
  };

  #swallowRelease(key: string): void {
    const page = this.#view?.ownerDocument.defaultView;
    const onKeyUp = (event: KeyboardEvent) => {
      if (event.key !== key) return;
      event.stopImmediatePropagation();
      page?.removeEventListener('keyup', onKeyUp, true);
    };
    page?.addEventListener('keyup', onKeyUp, true);
  }

  /** A key may have chosen another tool while the pointer stands still. */
  #onKeyUp = () => {
    if (this.#hover && !this.#down.size) this.refreshCursor(this.#positionOf(this.#hover));
  };

  feedGestures(source: SourcePointerEvent, global: PointLike): void {
    const event = new ScenePointerEvent(source.type as 'pointerdown', source);
    event.global.copyFrom(global);
    this.configure(event);
    for (const node of this.hitPath(global)) this.pointerManager.processPointer(event, node);
  }
}
