/*
 * Gives the selection frame an extra handle that bends a text. A selection in the transformer
 * decides which text it serves; from then on every change of the text, the view or the frame ends
 * in `draw`, which works out the place of the handle afresh. A drag writes the new offsets into
 * the text at each move and commits them once at its end. Press, drag and release share two flags,
 * and the commit depends on the drag flag still being up when the drag ends. `init` has to run
 * before `mount`, since it supplies the transformer and creates the handle.
 */
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement, Sides } from '../contracts';
import { mergeDeep } from '../model/deep-copy';
import type { TextElement } from '../model/text/text-element';
import { DEFAULT_TEXT_STYLE } from '../model/text/text-style';
import { GraphicsNode, isRightButton, SceneNode, type ScenePointerEvent } from '../scene';
import { isSinglePointer } from './transformer/drag';
import type { HandleStyle } from './transformer/handle-table';
import type { SelectionTransformer } from './transformer/selection-transformer';
import { TransformerHandle } from './transformer/transformer-handle';

const TEXT_CURVE_EVENT = { END: 'textCurveEnd', UPDATE: 'textCurveUpdate' } as const;

type LifecycleName = 'onPointerDown' | 'onPointerUp' | 'onDragStart' | 'onDrag' | 'onDragEnd' | 'onDoubleClick';

export interface TextCurveOptions {
  cursor: string;
  /** Screen pixels: nearer to the straight line than this, the text stays straight. */
  startThreshold: number;
  /**
   * Affects only where the handle is shown; the text keeps its offsets.
   */
  autoAdjustOnSelect: boolean;
  autoAdjustOnDragEnd: boolean;
  /**
   * In the text's own units, for each axis; an infinite value switches this limit off.
   */
  autoAdjustMaxOffset: number;
  /**
   * Margins in screen pixels that count as out of view. A function is asked at each check, null
   * switches the check off.
   */
  autoAdjustViewPadding?: Partial<Sides> | (() => Partial<Sides>) | null;
  autoHideTransformer: boolean;
  /**
   * Also decides whether the transformer hides at the press or only at the first move.
   */
  drawPathWhenPointerDown: boolean;
  mountParent: 'stage' | 'transformer';
  handleEnabled: boolean;
  styleOpts?: Partial<HandleStyle>;
  handlePathStyle?: { width?: number; color?: number; alpha?: number };
  /**
   * The index among the children of the transformer; without effect on the stage.
   */
  zIndex?: number;
  lifecycle?: Partial<Record<LifecycleName, (target: { id: string | undefined }) => void>>;
}

const TEXT_CURVE_HANDLE_DEFAULTS: TextCurveOptions = {
  cursor: 'default',
  startThreshold: 2,
  autoAdjustOnSelect: true,
  autoAdjustOnDragEnd: true,
  autoAdjustMaxOffset: 200,
  autoAdjustViewPadding: { left: 0, top: 0, right: 0, bottom: 0 },
  autoHideTransformer: true,
  drawPathWhenPointerDown: true,
  mountParent: 'stage',
  handleEnabled: true,
};

/**
 * The distance of the handle from the anchor along a straight text.
 */
const STRAIGHT_X = DEFAULT_TEXT_STYLE.curveX;
const DOUBLE_CLICK_DELAY = 16;

/** The round button that bends a text. */
class TextCurveHandleGraphic extends TransformerHandle {
  /**
   * Can run again at any time, so it first clears children, drawing and hit area; otherwise the
   * old ones would count in the bounds measured at the end. A square takes `radius` as its full
   * side, a circle as its radius: 10 gives a square 10 wide and a circle 20 wide.
   */
  protected override drawHandle(): void {
    const { radius, shape, color, outlineColor, outlineThickness, hitAreaPadding = 0, shapeAttrs } = this.style;
    this.removeChildren();
    this.clear();
    this.hitArea = null;
    this.lineStyle(outlineThickness, outlineColor).beginFill(color);
    const component = shapeAttrs?.textCurve?.component;
    if (shape === 'square') this.drawRect(-radius / 2, -radius / 2, radius, radius);
    else if (shape !== 'component') this.drawCircle(0, 0, radius);
    else if (component) {
      this.addChild(component);
      // Off before on, so that repeated drawing leaves one listener and a double click is passed
      // on once.
      component.off('DOUBLE_CLICK', this.passOn, this).on('DOUBLE_CLICK', this.passOn, this);
    }
    this.endFill();
    const drawn = this.getLocalBounds();
    if (hitAreaPadding > 0 && drawn.width > 0 && drawn.height > 0) this.hitArea = drawn.pad(hitAreaPadding);
  }

  /** Not `#private`: the base class draws before such members exist. */
  private passOn(event: unknown): void {
    this.emit('DOUBLE_CLICK', event);
  }
}

/**
 * Bends the one selected text along an arc: the handle sits on the arc, at `curveX` and `curveY` from the text's anchor.
 * Dragging it changes these two, a double click makes the text straight again.
 */
export class TextCurveHandle extends SceneNode {
  readonly options: TextCurveOptions;
  transformer!: SelectionTransformer;
  view: HTMLElement | null = null;
  handle!: TextCurveHandleGraphic;
  target: TextElement | null = null;
  /**
   * Up from press to release, also when nothing moves.
   */
  handlePointerDown = false;
  /**
   * Up from the first move on: it marks that there is something to commit.
   */
  handleDragging = false;
  /**
   * Up only if this handle hid the transformer, so that one hidden for other reasons stays hidden.
   */
  hasHideTransformer = false;
  transformerMoving = false;
  #path!: GraphicsNode;
  #doubleClick: ReturnType<typeof setTimeout> | undefined;

  constructor(config: Record<string, unknown> = {}) {
    super();
    // Merges into a new object, to keep the settings of one handle out of the shared defaults.
    this.options = mergeDeep(mergeDeep({} as TextCurveOptions, TEXT_CURVE_HANDLE_DEFAULTS), config);
  }

  get group(): SceneElement[] {
    return this.transformer.group;
  }

  init(transformer: SelectionTransformer, view: HTMLElement | null): void {
    this.transformer = transformer;
    this.view = view;
    // Added before the handle, so the arc lies beneath it.
    this.#path = this.addChild(new GraphicsNode());
    this.#path.name = 'textCurveHandlePath';
    const style = { ...transformer.handleStyle, ...this.options.styleOpts };
    const { cursor } = this.options;
    this.handle = this.addChild(
      new TextCurveHandleGraphic(
        transformer,
        'textCurve',
        style,
        point => this.#onDrag(point),
        () => this.#onDragEnd(),
        cursor,
      ),
    );
    this.handle.visible = false;
    const onUp = () => this.#release();
    this.handle
      .on('pointerdown', (event: ScenePointerEvent) => this.#onPress(event))
      .on('pointerup', onUp)
      .on('pointerupoutside', onUp)
      .on('pointercancel', onUp)
      .on('DOUBLE_CLICK', () => {
        // Of several double clicks in quick succession only the last one counts.
        clearTimeout(this.#doubleClick);
        this.#doubleClick = setTimeout(() => this.#straighten(), DOUBLE_CLICK_DELAY);
      });
    const draw = () => this.draw();
    const onFrameUp = () => {
      this.transformerMoving = false;
      this.draw();
    };
    transformer
      .on('SELECT', () => this.#findTarget())
      .on('dragend', () => this.#endDrag())
      .on('pointerdown', () => (this.transformerMoving = true))
      .on('pointerup', onFrameUp)
      .on('pointerupoutside', onFrameUp);
    // The handle lies outside the viewport's own transform, so it has to be placed again whenever
    // the view changes.
    transformer.viewport.on('moved', draw).on('zoomed', draw);
  }

  mount(stage: SceneNode): void {
    const { mountParent, zIndex } = this.options;
    if (mountParent === 'transformer') {
      if (zIndex === undefined) this.transformer.addChild(this);
      else this.transformer.addChildAt(this, zIndex);
    } else stage.addChildAt(this, stage.getChildIndex(this.transformer) + 1);
  }

  // ---- which text, and where

  #findTarget(): void {
    const { group, options } = this;
    const [element] = group;
    const candidate = group.length === 1 && element.type === DISPLAY_TYPE.TEXT ? (element as TextElement) : null;
    if (candidate !== this.target) {
      if (!candidate) this.#cancel();
      this.target = candidate;
    }
    // A text that says nothing about `enableTransform` can be changed; only an explicit false
    // hides the handle.
    this.handle.visible = options.handleEnabled && !!candidate && candidate.enableTransform !== false;
    this.draw();
  }

  /** To look at a text changes nothing in it: until the handle is dragged, it alone slides into reach. */
  #handlePoint(text: TextElement): PointLike | null {
    const anchor = text.curveInfo?.curveAnchor;
    if (!anchor) return null;
    // During a drag the handle must stay under the pointer, however far out that is.
    const slides = this.options.autoAdjustOnSelect && !this.handleDragging;
    const { x, y } = slides ? this.#withinReach(text) : { x: text.style.curveX, y: text.style.curveY };
    return { x: anchor.x + x, y: anchor.y + y };
  }

  /** Puts the handle where it belongs now. */
  draw(): void {
    const { target, handle, options, transformer } = this;
    if (!options.handleEnabled || !handle) return;
    const point = target && !target.destroyed && this.#handlePoint(target);
    if (!point || this.transformerMoving || target.enableTransform === false) {
      if (!point || !this.transformerMoving) handle.visible = false;
      handle.position.set(0, 0);
      return;
    }
    const minSize = options.styleOpts?.minSize ?? transformer.handleStyle.minSize ?? 0;
    const { width, height } = transformer.getGroupBounds().innerBounds;
    // A pressed handle stays visible even if the bending makes the box smaller than the minimum;
    // otherwise it would vanish in the middle of a drag. A minimum of 0 sets no limit.
    handle.visible = this.handlePointerDown || !(minSize > 0 && (width < minSize || height < minSize));
    // By way of global coordinates, which works for either parent.
    handle.position.copyFrom(this.toLocal(target.toGlobal(point)));
  }

  /**
   * Unlike the sliding in `#handlePoint`, this writes the new offsets into the text. A handle
   * within reach gets its own numbers back, and the text is left alone.
   */
  #pullIntoReach(): void {
    const { target } = this;
    if (!target || target.destroyed) return;
    const { x, y } = this.#withinReach(target);
    if (x !== target.style.curveX || y !== target.style.curveY) this.#moveHandleTo(x, y);
  }

  #moveHandleTo(x: number, y: number): void {
    this.target?.parseJSON({ style: { curveX: x, curveY: y } });
    this.draw();
  }

  /** A handle that nobody could grab any more slides along its arc to where a straight text has it. */
  #withinReach(text: TextElement): PointLike {
    const { curveX: x, curveY: y } = text.style;
    const limit = this.options.autoAdjustMaxOffset;
    const isTooFar = Number.isFinite(limit) && Math.max(Math.abs(x), Math.abs(y)) > limit;
    if (!isTooFar && !this.#isOutOfView(text)) return { x, y };
    const { curveDir = 0, curveRadius = 0 } = text.curveInfo ?? {};
    // A text without a bend has no arc to slide along.
    if (!curveDir) return { x: STRAIGHT_X, y: 0 };
    const radius = Math.abs(curveRadius);
    // On an arc with a radius below the usual distance the handle goes to the side of the circle.
    // This also keeps the root below from a negative number.
    const near = Math.min(STRAIGHT_X, radius);
    // The height of the arc at that distance, on the side to which it bends. With a radius of 100
    // and a distance of 56 the root is about 82.8, so the handle is about 17.2 off the line.
    return { x: near, y: curveDir * (radius - Math.sqrt(radius * radius - near * near)) };
  }

  #isOutOfView(text: TextElement): boolean {
    const { autoAdjustViewPadding: setting } = this.options;
    const padding = typeof setting === 'function' ? setting() : setting;
    // A view without a width has no visible area to compare with, so nothing counts as out of
    // view.
    if (!padding || !this.view?.clientWidth) return false;
    const { left = 0, top = 0, right = 0, bottom = 0 } = padding;
    const { x: anchorX, y: anchorY } = text.curveInfo!.curveAnchor!;
    const { x, y } = text.toGlobal({ x: anchorX + text.style.curveX, y: anchorY + text.style.curveY });
    return x < left || x > this.view.clientWidth - right || y < top || y > this.view.clientHeight - bottom;
  }

  // ---- press, drag, release

  #tell(name: LifecycleName): void {
    this.options.lifecycle?.[name]?.({ id: this.target?.id });
  }

  #onPress(event: ScenePointerEvent): void {
    // Leaves the flag down, so the release that follows does nothing either.
    if (isRightButton(event) || !isSinglePointer(event)) return;
    this.handlePointerDown = true;
    if (this.target && this.options.drawPathWhenPointerDown) {
      this.#drawArc();
      this.#hideTransformer();
    }
    this.#tell('onPointerDown');
  }

  #onDrag(point: PointLike): void {
    const { target, options } = this;
    const anchor = target?.curveInfo?.curveAnchor;
    if (!target || !anchor) return;
    const local = target.toLocal(point);
    const x = local.x - anchor.x;
    let y = local.y - anchor.y;
    const { c, d } = target.worldTransform;
    const { startThreshold } = options;
    // The length of (c, d) is the number of screen pixels for one unit across the text. At a scale
    // of 2 the threshold of 2 pixels is 1 unit, so 0.75 becomes 0.
    if (Number.isFinite(startThreshold) && Math.abs(y) < startThreshold / Math.hypot(c, d)) y = 0;
    const isFirst = !this.handleDragging;
    // Must be up before the handle moves: `draw` would otherwise show it slid into reach instead
    // of under the pointer.
    this.handleDragging = true;
    if (Number.isFinite(x) && Number.isFinite(y)) this.#moveHandleTo(x, y);
    // After the move, since the new offsets change the arc.
    this.#drawArc();
    if (isFirst) {
      // Does nothing if the press has already hidden the transformer.
      this.#hideTransformer();
      this.#tell('onDragStart');
    }
    this.#tell('onDrag');
    this.emit(TEXT_CURVE_EVENT.UPDATE);
  }

  #onDragEnd(): void {
    const { target } = this;
    // A press without a move ends here and makes no step. For a real drag this has to run before
    // `#release`, which lowers the flag.
    if (!target || !this.handleDragging) return;
    this.transformer.commitGroup({ type: 'text_curve' });
    this.#tell('onDragEnd');
    // By the next frame another text may be selected, and that one must not be moved.
    if (this.options.autoAdjustOnDragEnd) requestAnimationFrame(() => target === this.target && this.#pullIntoReach());
    this.emit(TEXT_CURVE_EVENT.END);
  }

  #release(): void {
    // One press can end in more than one way, such as by a pointer up and by the end of the
    // transformer's drag; only the first gets past this.
    if (!this.handlePointerDown) return;
    this.handlePointerDown = this.handleDragging = false;
    this.#path.clear();
    this.#showTransformer();
    this.draw();
    this.#tell('onPointerUp');
  }

  /** Ends what the pointer does to the text, where it is. */
  #endDrag(): void {
    // The drag flag is still up here, so a drag end that comes out of the reset is committed, in
    // contrast to `#cancel`.
    this.handle.reset();
    this.#release();
  }

  #cancel(): void {
    // First the flag: what is cancelled makes no record.
    this.handleDragging = false;
    this.handle.reset();
    this.#release();
  }

  #straighten(): void {
    // Runs after a delay, in which the handle may have gone.
    if (this.destroyed) return;
    this.#cancel();
    // A straight text gets no step, but the lifecycle hook is told in any case.
    if (this.target?.curveInfo?.curveDir) {
      this.#moveHandleTo(STRAIGHT_X, 0);
      this.transformer.commitGroup();
    }
    this.#tell('onDoubleClick');
  }

  #drawArc(): void {
    this.#path.clear();
    const { target } = this;
    const arc = target?.curveInfo?.handlePath;
    if (!target || !arc || !target.curveInfo?.curveDir) return;
    const toHere = Matrix.from(this.worldTransform).invert();
    // Lays the text's coordinates over this node, so that the circle can be drawn with the centre
    // and radius that the text gives.
    this.#path.setFromMatrix(Matrix.product(toHere, target.worldTransform));
    this.#path
      .lineStyle({ width: 1, native: true, ...this.options.handlePathStyle })
      .drawCircle(arc.c.x, arc.c.y, arc.radius);
  }

  #hideTransformer(): void {
    const { autoHideTransformer, mountParent } = this.options;
    // Inside the transformer the handle would disappear along with it.
    if (!autoHideTransformer || mountParent === 'transformer' || !this.transformer.visible) return;
    this.transformer.visible = false;
    this.hasHideTransformer = true;
  }

  #showTransformer(): void {
    if (this.hasHideTransformer) this.transformer.visible = true;
    this.hasHideTransformer = false;
  }

  override destroy(options?: unknown): void {
    // Otherwise the waiting double click would still fire afterwards.
    clearTimeout(this.#doubleClick);
    super.destroy(options);
  }
}
