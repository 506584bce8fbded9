/*
 * Lets the user place a box with the pointer. A setup draws the box, hooks move and press handlers
 * on the viewport and returns a mask of the reachable region for the caller to apply, a function
 * that reports the place and one that undoes the run. Moves keep the box within bounds; an
 * accepted press unhooks the handlers and emits the position, after which the box stays until it
 * is cleared. The box node is shared by successive runs, so clear one before starting the next.
 */
import type { PointLike } from '@/geometry/point';
import { ASSISTANT_EVENT } from '../../enums';
import { GraphicsNode, type SceneNode, type ScenePointerEvent } from '../../scene';
import { isSinglePointer } from '../transformer/drag';
import { createIconSprite } from './icon-sprite';

export interface MarkerOptions {
  width?: number;
  height?: number;
  x?: number;
  y?: number;
  color?: number;
  alpha?: number;
  /** Degrees. */
  angle?: number;
  /** Of the box from the pointer. */
  offsetX?: number;
  offsetY?: number;
  showStar?: boolean;
  icon?: { url: string; width?: number; height?: number; angle?: number; x?: number; y?: number };
  limitBounds?: { topLeft: PointLike; bottomRight: PointLike };
  gridInstance?: SceneNode | null;
}

const SIDE = 100;
const ARM = 5;

/** A box that follows the pointer within bounds until a press picks its place, as for the spot that a camera shall take. */
export class CapturePointMarker extends GraphicsNode {
  readonly ele = new GraphicsNode();

  constructor(private readonly viewport: SceneNode) {
    super();
  }

  setup(worldWidth: number, worldHeight: number, options: MarkerOptions = {}) {
    const { width = SIDE, height = SIDE, offsetX = 0, offsetY = 0 } = options;
    const { ele, viewport } = this;
    this.#drawBox(options);
    const { topLeft, bottomRight } = options.limitBounds ?? {
      topLeft: { x: 0, y: 0 },
      bottomRight: { x: worldWidth, y: worldHeight },
    };
    const mask = this.addChild(new GraphicsNode());
    mask.beginFill(0xffffff).drawRect(topLeft.x, topLeft.y, bottomRight.x - topLeft.x, bottomRight.y - topLeft.y);

    const follow = (event: ScenePointerEvent) => {
      if (!isSinglePointer(event)) return;
      const pointer = viewport.toLocal(event.global);
      const wanted = { x: pointer.x + offsetX, y: pointer.y + offsetY };
      // Holds the unrotated box within the bounds: with bounds 0 to 500, width 100 and offset -50,
      // a pointer at 480 asks for 430 and gets 400. The upper limit is applied last, so a box
      // wider than the bounds ends at their far edge.
      const x = Math.min(Math.max(wanted.x, topLeft.x), bottomRight.x - width);
      const y = Math.min(Math.max(wanted.y, topLeft.y), bottomRight.y - height);
      // The cursor is hidden while the box is held back, because the pointer and the box have then
      // parted.
      ele.cursor = x !== wanted.x || y !== wanted.y ? 'none' : undefined;
      ele.position.set(x, y);
    };
    const pick = (event: ScenePointerEvent) => {
      if (!isSinglePointer(event)) return;
      // A finger need not have moved over the viewport before it presses, so the box first jumps
      // to the press.
      if (event.pointerType === 'touch') follow(event);
      const { button, buttons } = event.originalEvent;
      if (button !== 0 || buttons !== 1 || event.pointerType === 'pen') return;
      event.stopPropagation();
      stop();
      confirm();
    };
    const stop = () => viewport.off('pointermove', follow).off('pointerdown', pick);
    const confirm = () => viewport.emit(ASSISTANT_EVENT.GET_POSITION, { x: ele.x, y: ele.y });
    viewport.on('pointermove', follow).on('pointerdown', pick);
    // The box node is detached and kept for the next setup, while its icon and the mask are
    // destroyed.
    const clearFn = () => {
      stop();
      ele.clear();
      for (const child of ele.removeChildren()) child.destroy();
      this.removeChild(ele);
      mask.destroy();
    };
    return { clearFn, mask, confirm };
  }

  #drawBox(options: MarkerOptions): void {
    const { width = SIDE, height = SIDE, offsetX = 0, offsetY = 0, x = 0, y = 0, angle = 0 } = options;
    const { color = 0xff, alpha = 1, showStar = true, icon } = options;
    const { ele } = this;
    ele.position.set(x, y);
    ele.angle = angle;
    ele.interactive = true;
    ele.clear().beginFill(color, alpha).drawRect(0, 0, width, height).endFill();
    // In the box's own frame the pointer is at minus the offset: an offset of -50 puts the cross
    // at 50.
    if (showStar) this.#drawCross(-offsetX, -offsetY);
    if (icon) this.#addIcon(icon);
    this.addChild(ele);
  }

  /** Marks where the pointer is. */
  #drawCross(x: number, y: number): void {
    this.ele
      .lineStyle(1, 0xff0000)
      .moveTo(x - ARM, y)
      .lineTo(x + ARM, y)
      .moveTo(x, y - ARM)
      .lineTo(x, y + ARM)
      .finishPath();
  }

  #addIcon({ url, width, height, angle = 0, x = 0, y = 0 }: NonNullable<MarkerOptions['icon']>): void {
    const sprite = this.ele.addChild(createIconSprite(url, { width, height }));
    sprite.angle = angle;
    sprite.position.set(x, y);
  }
}
