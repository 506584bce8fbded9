import type { PointLike } from '@/geometry/point';
import { SceneNode, type ScenePointerEvent } from '../../scene';

export interface CameraOptions {
  screenWidth: number;
  screenHeight: number;
  worldWidth: number;
  worldHeight: number;
  minScale?: number;
  maxScale?: number;
  /** Where wheel events are heard; the whole page when absent. */
  divWheel?: HTMLElement | null;
  /** Holds the drawing of the scene. */
  view?: HTMLElement | null;
  disableOnContextMenu?: boolean;
  passiveWheel?: boolean;
  stopPropagation?: boolean;
}

/** After this pause a pan or zoom counts as ended. */
const END_PAUSE = 120;
const LINE_HEIGHT = 20;

/**
 * A scene that can be panned and zoomed: wheel, drag and two fingers. Its position is the screen position of the world's
 * origin, its scale the screen pixels of one world unit. Emits "moved" and "zoomed" with `{viewport}`, and "moved-end" and
 * "zoomed-end" once the hand rests.
 */
export class Camera extends SceneNode {
  screenWidth: number;
  screenHeight: number;
  worldWidth: number;
  worldHeight: number;
  minScale: number;
  maxScale: number;
  /** A paused camera hears neither wheel nor fingers; hidden canvases are paused, since all hear the same wheel. */
  pause = false;
  isDragMode = false;

  #wheelTarget: HTMLElement | null;
  #view: HTMLElement | null | undefined;
  #stopPropagation: boolean;
  #wheelPan = true;
  #pinch = true;
  #wheelZoom = false;
  #center: PointLike | null = null;
  /** On the page: the canvas may get another place while they are down. */
  #pointers = new Map<number, PointLike>();
  #endTimers: Record<string, ReturnType<typeof setTimeout>> = {};

  constructor(options: CameraOptions) {
    super();
    this.screenWidth = options.screenWidth;
    this.screenHeight = options.screenHeight;
    this.worldWidth = options.worldWidth;
    this.worldHeight = options.worldHeight;
    this.minScale = options.minScale ?? 0.25;
    this.maxScale = options.maxScale ?? 10;
    this.#view = options.view;
    this.#stopPropagation = options.stopPropagation ?? true;
    this.interactive = true;
    this.hitArea = { contains: () => true };
    this.movesAsWhole = true;
    this.#wheelTarget = options.divWheel ?? (typeof document === 'undefined' ? null : document.body);
    this.#wheelTarget?.addEventListener('wheel', this.#onWheel, { passive: options.passiveWheel ?? false });
    if (options.disableOnContextMenu) this.#wheelTarget?.addEventListener('contextmenu', preventDefault);
    this.on('pointerdown', (event: ScenePointerEvent) => this.#onDown(event));
    this.on('pointermove', (event: ScenePointerEvent) => this.#onMove(event));
    const release = (event: ScenePointerEvent) => this.#onUp(event);
    this.on('pointerup', release).on('pointerupoutside', release).on('pointercancel', release);
  }

  get scaled(): number {
    return this.scale.x;
  }

  /** The world point at the middle of the screen. */
  get center(): PointLike {
    return {
      x: (this.screenWidth / 2 - this.position.x) / this.scale.x,
      y: (this.screenHeight / 2 - this.position.y) / this.scale.y,
    };
  }

  moveCenter({ x, y }: PointLike): void {
    this.position.set(this.screenWidth / 2 - x * this.scale.x, this.screenHeight / 2 - y * this.scale.y);
  }

  clampZoom(scale: number): number {
    return Math.min(this.maxScale, Math.max(this.minScale, scale));
  }

  /** Zooms about a world point that stays where it is, about the middle of the screen (`true`), or about the origin. */
  setZoom(scaled: number, center?: PointLike | boolean): void {
    const scale = this.clampZoom(scaled);
    const fixed = center === true ? this.center : center || null;
    const before = fixed && this.toScreen(fixed);
    this.scale.set(scale);
    if (fixed && before) this.position.set(before.x - fixed.x * scale, before.y - fixed.y * scale);
  }

  protected toScreen({ x, y }: PointLike): PointLike {
    return { x: this.position.x + x * this.scale.x, y: this.position.y + y * this.scale.y };
  }

  resizeScreen(screenWidth: number, screenHeight: number, worldWidth: number, worldHeight: number): void {
    this.screenWidth = screenWidth;
    this.screenHeight = screenHeight;
    this.worldWidth = worldWidth;
    this.worldHeight = worldHeight;
  }

  /** `center`: a world point that zooming brings to the middle of the screen, in place of the point under the pointer. */
  toWheelMode(wheelPan = true, pinch = true, wheelZoom = false, center: PointLike | null = null): void {
    this.#wheelPan = wheelPan;
    this.#pinch = pinch;
    this.#wheelZoom = wheelZoom;
    this.#center = center;
    this.isDragMode = false;
    this.cursor = 'default';
  }

  toDragMode(): void {
    this.#wheelPan = false;
    this.isDragMode = true;
    this.cursor = 'grab';
  }

  /** Tells that the view has changed, and a little later that it rests. */
  protected changed(kind: 'moved' | 'zoomed', type?: string): void {
    this.emit(kind, { viewport: this, type });
    clearTimeout(this.#endTimers[kind]);
    this.#endTimers[kind] = setTimeout(
      () => !this.destroyed && this.emit(`${kind}-end`, { viewport: this }),
      END_PAUSE,
    );
  }

  // ---- wheel

  #onWheel = (event: WheelEvent) => {
    if (this.pause || !this.worldVisible) return;
    const target = event.target as HTMLElement;
    // Panels over the drawing scroll themselves, also where they show pictures of their own.
    const isOnDrawing = target.tagName === 'CANVAS' && this.#view?.contains(target);
    if (target !== this.#wheelTarget && !isOnDrawing) return;
    const unit = event.deltaMode === 1 ? LINE_HEIGHT : event.deltaMode === 2 ? this.screenHeight : 1;
    const deltaX = event.deltaX * unit;
    const deltaY = event.deltaY * unit;
    const zooms = event.ctrlKey || event.metaKey ? this.#pinch : this.#wheelZoom;
    if (zooms) this.#zoomAtPointer(event, 2 ** ((1.1 * -deltaY) / (event.ctrlKey || event.metaKey ? 200 : 500)));
    else if (this.#wheelPan && !event.ctrlKey && !event.metaKey) this.#pan(event, deltaX, deltaY);
    else return;
    event.preventDefault();
    if (this.#stopPropagation) event.stopPropagation();
  };

  #zoomAtPointer(event: WheelEvent, factor: number): void {
    const scale = this.clampZoom(this.scale.x * factor);
    if (this.#center) {
      this.scale.set(scale);
      this.moveCenter(this.#center);
    } else {
      const box = (event.target as HTMLElement).getBoundingClientRect();
      this.setZoom(scale, this.toLocal({ x: event.clientX - box.left, y: event.clientY - box.top }));
    }
    this.changed('zoomed', 'wheel');
  }

  #pan(event: WheelEvent, deltaX: number, deltaY: number): void {
    // macOS turns the wheel sideways itself.
    const swapped = event.shiftKey && !navigator.platform.startsWith('Mac');
    this.position.set(this.position.x - (swapped ? deltaY : deltaX), this.position.y - (swapped ? deltaX : deltaY));
    this.changed('moved', 'wheel');
  }

  // ---- dragging with a button, and two fingers

  #onDown(event: ScenePointerEvent): void {
    if (!this.pause) this.#pointers.set(event.pointerId, placeOnPage(event));
  }

  #onMove(event: ScenePointerEvent): void {
    const before = this.#pointers.get(event.pointerId);
    if (!before || this.pause) return;
    const now = placeOnPage(event);
    const others = [...this.#pointers].filter(([id]) => id !== event.pointerId);
    this.#pointers.set(event.pointerId, now);
    const onCanvas = ({ x, y }: PointLike) => ({ x: x - now.x + event.global.x, y: y - now.y + event.global.y });
    if (others.length === 1 && event.pointerType === 'touch')
      this.#pinchStep(onCanvas(others[0][1]), onCanvas(before), onCanvas(now));
    else if (!others.length && this.isDragMode) {
      this.position.set(this.position.x + now.x - before.x, this.position.y + now.y - before.y);
      this.changed('moved', 'drag');
    }
  }

  /** One finger moved while the other stood: the world follows both. */
  #pinchStep(still: PointLike, before: PointLike, now: PointLike): void {
    const distance = (point: PointLike) => Math.hypot(point.x - still.x, point.y - still.y) || 1;
    const middle = { x: (still.x + before.x) / 2, y: (still.y + before.y) / 2 };
    const fixed = this.toLocal(middle);
    this.setZoom(this.scale.x * (distance(now) / distance(before)), fixed);
    this.position.set(this.position.x + (now.x - before.x) / 2, this.position.y + (now.y - before.y) / 2);
    this.changed('zoomed', 'pinch');
    this.changed('moved', 'pinch');
  }

  #onUp(event: ScenePointerEvent): void {
    this.#pointers.delete(event.pointerId);
  }

  override destroy(options?: unknown): void {
    this.#wheelTarget?.removeEventListener('wheel', this.#onWheel);
    this.#wheelTarget?.removeEventListener('contextmenu', preventDefault);
    for (const timer of Object.values(this.#endTimers)) clearTimeout(timer);
    super.destroy(options);
  }
}

const placeOnPage = ({ originalEvent: { clientX, clientY } }: ScenePointerEvent) => ({ x: clientX, y: clientY });
const preventDefault = (event: Event) => event.preventDefault();
