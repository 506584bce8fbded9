/*
 * Draws strips of ticks and numbers along chosen edges of the view, plus a band for the extent of
 * the selection. Zooming does not scale the nodes: the scale, the origin's offset and the stage
 * size are stored, and strips and band are redrawn from them. Strips are rebuilt when the list of
 * edges changes, and labels are reused by their text. The band reads scale and offset from its
 * ruler, so the two stay in step. Pressing a strip emits a drag event that names its edge.
 */
import { chooseGridStep } from '@/geometry/grid-step';
import type { BoundsLike } from '../../contracts';
import { DEFAULT_RULER_CONFIG } from '../../defaults';
import { RULER_POSITION } from '../../enums';
import { GraphicsNode, LabelNode, SceneNode, type ScenePointerEvent } from '../../scene';
import { toMarkLabel } from '../shared/labels';
import type { GuideCursors } from './ruler-guide-line';

/** When there is nothing to highlight. */
const EMPTY_BOUNDS = { minX: NaN, minY: NaN, maxX: NaN, maxY: NaN };

export const RULER_DRAG_START = 'RULER_DRAG_START';
export const RulerAreaCursorState = { NORMAL: 'NORMAL', HOVER: 'HOVER', DELETE: 'DELETE' } as const;
export type RulerAreaCursorState = (typeof RulerAreaCursorState)[keyof typeof RulerAreaCursorState];

export type RulerOptions = Omit<typeof DEFAULT_RULER_CONFIG, 'cursorConfig'> & { cursorConfig: GuideCursors };

/**
 * Intervals from one numbered tick to the next.
 */
const MINOR_STEPS = 10;
/** From a tick to the number beside it. */
const LABEL_GAP = 4.5;

const isUpright = (position: RULER_POSITION) => position === RULER_POSITION.LEFT || position === RULER_POSITION.RIGHT;
/** The content lies on the strip's upper side, before it is turned. */
const facesUp = (position: RULER_POSITION) => position === RULER_POSITION.BOTTOM || position === RULER_POSITION.RIGHT;

interface Strip {
  position: RULER_POSITION;
  sprite: GraphicsNode;
  /**
   * What the strip returns to after the delete cursor.
   */
  cursor: string;
}

/** Rulers along the edges of the view. They keep their thickness and show the work area's units at every zoom. */
export class RulerCanvas extends SceneNode {
  #options: RulerOptions;
  stageWidth: number;
  stageHeight: number;
  stageScale = 1;
  /** Where the work area's origin lies on the screen. */
  offset = { x: 0, y: 0 };
  readonly scales = this.addChild(new SceneNode());
  /**
   * Created before the options are set, so the constructor of RulerMark must not read them from
   * the ruler.
   */
  readonly mark = this.addChild(new RulerMark(this));
  scalesList: Strip[] = [];

  constructor({ width, height }: { width: number; height: number }, options: Partial<RulerOptions> = {}) {
    super();
    this.name = 'RULER';
    this.sortableChildren = true;
    // A shallow merge: a cursorConfig given here replaces the default one whole.
    this.#options = { ...DEFAULT_RULER_CONFIG, ...options };
    this.stageWidth = width;
    this.stageHeight = height;
    this.draw();
  }

  get options(): Readonly<RulerOptions> {
    return this.#options;
  }
  get size(): number {
    return this.#options.size;
  }

  /** Ruler units between two numbers. */
  get sparsity(): number {
    // The window's size comes first, so the step does not change when just the stage is resized;
    // the stage's size stands in where there is no window.
    const page = globalThis as { innerWidth?: number; innerHeight?: number };
    return chooseGridStep({
      width: page.innerWidth || this.stageWidth,
      height: page.innerHeight || this.stageHeight,
      scale: this.stageScale,
      pixelPerUnit: this.#options.pixelPerUnit,
    });
  }

  updateOptions(options: Partial<RulerOptions>): void {
    this.#options = { ...this.#options, ...options };
    this.draw();
  }

  zoom(scale: number, x: number, y: number): void {
    this.stageScale = scale;
    this.offset = { x, y };
    this.draw();
  }

  resize(width: number, height: number): void {
    this.stageWidth = width;
    this.stageHeight = height;
    this.draw();
  }

  highlight(bounds: BoundsLike): void {
    this.mark.update(bounds);
  }
  unHighlight(): void {
    this.mark.clean();
  }

  changeRulerAreaCursor(state: RulerAreaCursorState): void {
    const { DELETE, HOVER } = RulerAreaCursorState;
    // Hovering leaves the cursors as they are. The delete state swaps in the remove cursor if
    // there is one, and the normal state brings back each strip's own.
    if (state === HOVER) return;
    for (const { sprite, cursor } of this.scalesList)
      sprite.cursor = state === DELETE ? (this.#options.cursorConfig.remove ?? cursor) : cursor;
  }

  // ---- drawing

  draw(): void {
    const { positions, rulerGuideEnabled, cursorConfig } = this.#options;
    // The order counts too: the same edges listed differently also cause a rebuild.
    if (this.scalesList.map(({ position }) => position).join() !== positions.join()) this.#makeStrips(positions);
    for (const strip of this.scalesList) {
      const guide = isUpright(strip.position) ? cursorConfig.vertical : cursorConfig.horizontal;
      strip.sprite.cursor = strip.cursor = (rulerGuideEnabled && guide) || 'default';
      this.#drawStrip(strip);
    }
    // The band depends on the same scale, offset and sizes, so it must be redrawn along with the
    // strips.
    this.mark.draw();
  }

  clearScale(): void {
    for (const { sprite } of this.scalesList) sprite.destroy();
    this.scalesList = [];
  }

  /** They stay while the view moves: one of them may hold the pointer. */
  #makeStrips(positions: readonly RULER_POSITION[]): void {
    this.clearScale();
    this.scalesList = positions.map(position => {
      const sprite = this.scales.addChild(new GraphicsNode());
      sprite.interactive = true;
      sprite.interactiveChildren = false;
      // After this quarter turn anticlockwise the strip's own x runs up the screen and its y to
      // the right, so one drawing routine serves both kinds. It is also why upright strips are
      // positioned at the stage's bottom.
      if (isUpright(position)) sprite.rotation = -Math.PI / 2;
      sprite.on('pointerdown', (event: ScenePointerEvent) => this.emit(RULER_DRAG_START, event, { position }));
      return { position, sprite, cursor: 'default' };
    });
  }

  #drawStrip({ position, sprite }: Strip): void {
    const { stageWidth, stageHeight, size, stageScale } = this;
    const { pixelPerUnit, backgroundColor, borderColor, borderAlpha, scaleColor, scaleAlpha } = this.#options;
    const upright = isUpright(position);
    const length = upright ? stageHeight : stageWidth;
    sprite.position.set(
      position === RULER_POSITION.RIGHT ? stageWidth - size : 0,
      upright ? stageHeight : position === RULER_POSITION.BOTTOM ? stageHeight - size : 0,
    );
    sprite.clear().lineStyle(0).beginFill(backgroundColor).drawRect(0, 0, length, size);
    const edge = facesUp(position) ? 0 : size - 1;
    sprite.beginFill(borderColor, borderAlpha).drawRect(0, edge, length, 1);

    sprite.beginFill(scaleColor, scaleAlpha);
    const step = this.sparsity;
    // Screen pixels between two ticks: one pixel per unit, scale 2 and a step of 50 give 100 / 10
    // = 10.
    const minor = (pixelPerUnit * stageScale * step) / MINOR_STEPS;
    const begin = upright ? -this.offset.y : -this.offset.x;
    const labels: { text: string; x: number }[] = [];
    // Starts at the first tick on or after the strip's start. With offset.x 35 and minor 10, begin
    // is -35 and ceil(-3.5) is -3, drawn at -30 + 35 = 5, while tick 0 falls at 35. The small
    // margin keeps a tick on the very edge when rounding makes the quotient a hair too large.
    for (let tick = Math.ceil(begin / minor - 1e-7); tick * minor - begin < length; tick++) {
      const along = tick * minor - begin;
      const x = upright ? length - along : along;
      const isMajor = tick % MINOR_STEPS === 0;
      const height = isMajor ? size : size / 4;
      // On whole pixels, where the grid's lines lie too.
      const left = upright ? length - Math.round(along) - 1 : Math.round(along);
      // On an upright strip one more pixel comes off, since its x runs up the screen: length 600
      // and along 35.4 give 564, which covers the screen from 35 to 36, just as a level strip
      // would.
      sprite.drawRect(left, facesUp(position) ? 0 : size - height, 1, height);
      if (isMajor) labels.push({ text: toMarkLabel((tick / MINOR_STEPS) * step), x: x + LABEL_GAP });
    }
    sprite.endFill();
    this.#placeLabels(sprite, labels, size * (facesUp(position) ? 0.65 : 0.5));
  }

  /** Keeps the labels whose numbers are still to be seen: setting new text costs more than moving it. */
  #placeLabels(sprite: GraphicsNode, labels: readonly { text: string; x: number }[], baseline: number): void {
    const { fontSize, fontColor } = this.#options;
    const present = new Map(sprite.children.map(child => [(child as LabelNode).text, child as LabelNode]));
    for (const { text, x } of labels) {
      const label = present.get(text) ?? sprite.addChild(new LabelNode(text));
      // What is left in the map after the loop has no place in the new list and is destroyed.
      present.delete(text);
      if (label.style.fontSize !== fontSize || label.style.fill !== fontColor)
        label.setStyle({ fontSize, fill: fontColor });
      label.position.set(x, baseline - fontSize);
    }
    for (const label of present.values()) label.destroy();
  }
}

/** The band in the rulers that shows how far the selection reaches. */
class RulerMark extends GraphicsNode {
  bounds: BoundsLike = EMPTY_BOUNDS;

  constructor(private readonly ruler: RulerCanvas) {
    super();
  }

  update(bounds: BoundsLike): void {
    this.bounds = bounds;
    this.draw();
  }

  clean(): void {
    this.update(EMPTY_BOUNDS);
  }

  draw(): void {
    this.clear();
    const { minX, minY, maxX, maxY } = this.bounds;
    // Bounds that are not finite, such as EMPTY_BOUNDS, or that are reversed draw nothing; the
    // earlier band is gone by then.
    if (![minX, minY, maxX, maxY].every(Number.isFinite) || maxX < minX || maxY < minY) return;
    const { options, size, stageScale: scale, offset, stageWidth, stageHeight } = this.ruler;
    this.beginFill(options.markColor, options.markAlpha);
    for (const position of options.positions) {
      if (isUpright(position)) {
        const x = position === RULER_POSITION.LEFT ? 0 : stageWidth - size;
        this.drawRect(x, minY * scale + offset.y, size, (maxY - minY) * scale);
      } else {
        const y = position === RULER_POSITION.TOP ? 0 : stageHeight - size;
        // From world to screen: 10 to 30 at scale 2 with offset 100 covers 120 to 160. The band is
        // not turned like the strips, so it uses screen axes directly.
        this.drawRect(minX * scale + offset.x, y, (maxX - minX) * scale, size);
      }
    }
    this.endFill();
  }
}
