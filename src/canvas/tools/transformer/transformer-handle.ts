/*
 * Draws one handle in the shape its style asks for and reports drags on it through two callbacks.
 * A press is stored in #press and the follower starts; moves go to onHandleDelta once the pointer
 * is far enough away, and releasing runs reset, which calls onHandleCommit if there was a drag.
 * Owners can read isPressed or call reset to end a drag early.
 */
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import { GraphicsNode, isRightButton, type SceneNode, type ScenePointerEvent } from '../../scene';
import { isFarFrom, isSinglePointer, MoveFollower } from './drag';
import { DEFAULT_HANDLE_STYLE, type HandleStyle } from './handle-table';

export interface HandleOwner extends SceneNode {
  stage?: SceneNode | null;
}

/**
 * With the 'component' shape, handles not named here stay empty.
 */
const COMPONENT_HANDLES = ['topLeft', 'topRight', 'bottomLeft', 'bottomRight', 'rotator'];

/** One handle of a frame: draws itself, and turns a drag into a call for each step and one at the end. */
export class TransformerHandle extends GraphicsNode {
  #handle: string;
  #style: HandleStyle;
  /** Where it was pressed, and whether the pointer has gone far enough since for a drag. */
  #press: { at: PointLike; isDrag: boolean } | null = null;
  /** A press of the right button belongs to a menu. */
  #isMenuPress = false;
  #follower = new MoveFollower(event => this.#onMove(event));

  constructor(
    protected readonly transformer: HandleOwner,
    handle: string,
    style: Partial<HandleStyle> = {},
    protected readonly onHandleDelta?: (point: PointLike, event: ScenePointerEvent) => void,
    protected readonly onHandleCommit?: () => void,
    defaultCursor?: string,
  ) {
    super();
    this.#handle = handle;
    this.#style = { ...DEFAULT_HANDLE_STYLE, ...style };
    this.interactive = true;
    // A cursor from the handle's own shape attributes comes before the caller's default.
    this.cursor = this.#attributes?.cursor ?? defaultCursor ?? 'move';
    this.drawHandle();
    this.on('pointerdown', (event: ScenePointerEvent) => this.#onDown(event));
    const onUp = () => this.#onUp();
    // All three endings are treated alike, so a cancelled drag is committed too.
    this.on('pointerup', onUp).on('pointerupoutside', onUp).on('pointercancel', onUp);
  }

  get handle(): string {
    return this.#handle;
  }
  set handle(name: string) {
    this.#handle = name;
    this.drawHandle();
  }

  get style(): HandleStyle {
    return this.#style;
  }
  set style(style: Partial<HandleStyle>) {
    this.#style = { ...DEFAULT_HANDLE_STYLE, ...style };
    this.drawHandle();
  }

  get #attributes() {
    return this.#style.shapeAttrs?.[this.#handle];
  }

  get isPressed(): boolean {
    return !!this.#press;
  }

  /** Ends a drag that is going on. */
  reset(): void {
    // Read before release clears it. Releasing before the commit means that a redraw inside the
    // callback sees the handle as not pressed, and a nested reset cannot commit twice.
    const wasDrag = this.#press?.isDrag;
    this.release();
    if (wasDrag) this.onHandleCommit?.();
  }

  /** Forgets a drag that is going on. */
  release(): void {
    this.#press = null;
    this.#follower.stop();
  }

  protected drawHandle(): void {
    const { radius: r, shape, color, outlineColor, outlineThickness, hitAreaPadding = 0 } = this.#style;
    // A component belongs to the style and may be shown again.
    this.removeChildren();
    this.clear();
    // An old hit area would no longer fit the new shape, so it goes even if no new one follows.
    this.hitArea = null;
    this.lineStyle(outlineThickness, outlineColor).beginFill(color);
    const component = this.#attributes?.component;
    const box = (width: number, height: number) => this.drawRect(-width / 2, -height / 2, width, height);
    if (shape === 'square') box(r, r);
    else if (shape === 'component') {
      if (component && COMPONENT_HANDLES.includes(this.#handle)) this.addChild(component);
    } else if (shape === 'tooth') {
      // Side handles are long along their edge: with radius 10, middleLeft is 10 wide and 18 high,
      // topCenter 18 wide and 10 high.
      if (this.#handle === 'middleLeft' || this.#handle === 'middleRight') box(r, r * 1.8);
      else if (this.#handle === 'topCenter' || this.#handle === 'bottomCenter') box(r * 1.8, r);
      else if (this.#handle !== 'rotator') box(r, r);
      else if (component) this.addChild(component);
      else this.drawCircle(0, 0, r / Math.SQRT2);
    } else this.drawCircle(0, 0, r);
    this.endFill();
    // Measured after drawing, so an added component counts. An empty handle gets no hit area, or
    // the padding alone would take the pointer. A square from -5 to 5 without an outline, padded
    // by 4, reaches from -9 to 9.
    const drawn = this.getLocalBounds();
    if (hitAreaPadding > 0 && drawn.width > 0 && drawn.height > 0)
      this.hitArea = new Rectangle().copyFrom(drawn).pad(hitAreaPadding);
  }

  #onDown(event: ScenePointerEvent): void {
    this.#isMenuPress = isRightButton(event);
    if (this.#isMenuPress || !isSinglePointer(event)) return;
    // The clone keeps the starting point fixed for measuring the distance later on.
    this.#press = { at: event.global.clone(), isDrag: false };
    // Keeps the press from the frame that holds the handle.
    event.stopPropagation();
    // With stopEvent the press counts, but no moves are followed, so neither callback is called.
    // Without a stage the handle itself is followed.
    if (!this.#attributes?.stopEvent) this.#follower.follow(this.transformer.stage ?? this);
  }

  #onMove(event: ScenePointerEvent): void {
    const press = this.#press;
    if (!press || this.#isMenuPress || !isSinglePointer(event)) return;
    // Stays true once set, so moving back near the starting point goes on reporting steps.
    press.isDrag ||= isFarFrom(press.at, event.global);
    if (press.isDrag) this.onHandleDelta?.(event.global, event);
    event.stopPropagation();
  }

  #onUp(): void {
    if (this.#isMenuPress) this.#isMenuPress = false;
    else this.reset();
  }

  override destroy(options?: unknown): void {
    this.#follower.stop();
    // Takes the component out first, since it belongs to the style and must not be destroyed along
    // with its parent.
    this.removeChildren();
    super.destroy(options);
  }
}
