/*
 * Draws a draggable vertical line and a shade that reaches from the work area's left edge to it.
 * The two nodes sit under different parents, a viewport for the shade and a stage for the line,
 * and dragging converts the pointer between these coordinate systems. A press arms the drag, moves
 * redraw the shade and shift the line, and the release restores the look and calls onUpdate.
 */
import type { CentralAxisOptions } from '../../contracts';
import { GraphicsNode, SpriteNode, type ScenePointerEvent } from '../../scene';
import { createIconSprite } from './icon-sprite';

const COLOR = 0x28be44;
const CENTRAL_AXIS_WIDTH = 2;
const CENTRAL_AXIS_HOVER_WIDTH = 3;

/** A line across the stage that the user drags, with a shade over the work area to its left. */
export class CentralAxis {
  readonly mask = new GraphicsNode();
  readonly axis = new GraphicsNode();
  interactiveIcon: SpriteNode | null = null;
  #dragging = false;

  constructor(private readonly options: CentralAxisOptions) {
    this.mask.name = 'AXIS_MASK';
    this.axis.name = 'CENTRAL_AXIS';
    this.axis.interactive = true;
    this.axis.cursor = 'ew-resize';
    this.axis.x = options.stageX;
    this.drawMask();
    this.drawAxis();
    if (options.iconOption) this.initInteractiveIcon(options.iconOption);
    this.axis.on('pointerdown', this.onDragStart);
    this.axis.on('pointermove', this.onDragMove);
    this.axis.on('pointerup', this.onDragEnd).on('pointerupoutside', this.onDragEnd);
  }

  drawMask(width = this.options.viewportX): void {
    this.mask.clear();
    if (width > 0) this.mask.beginFill(0, 0.5).drawRect(0, 0, width, this.options.worldHeight);
  }

  drawAxis(width = CENTRAL_AXIS_WIDTH): void {
    this.axis.clear().beginFill(COLOR).drawRect(0, 0, width, this.options.stageHeight);
  }

  initInteractiveIcon({ icon, x, y, width, height }: NonNullable<CentralAxisOptions['iconOption']>): void {
    const sprite = (this.interactiveIcon = this.axis.addChild(createIconSprite(icon, { width, height })));
    sprite.anchor.set(0.5);
    sprite.position.set(x, y);
    sprite.interactive = true;
  }

  /** The work area and the stage have changed their heights. */
  resize({ worldHeight, stageHeight }: { worldHeight: number; stageHeight: number }): void {
    // The shade's current width is not stored in a field, so it is read from the drawing before
    // that is cleared.
    const width = this.mask.getLocalBounds().width;
    // Writes into the options object that the constructor was given, not into a copy.
    Object.assign(this.options, { worldHeight, stageHeight });
    this.drawMask(width);
    this.drawAxis();
  }

  onDragStart = (event: ScenePointerEvent) => {
    event.stopPropagation();
    this.#dragging = true;
    this.axis.alpha = 0.5;
    if (!this.interactiveIcon) this.drawAxis(CENTRAL_AXIS_HOVER_WIDTH);
  };

  onDragMove = (event: ScenePointerEvent) => {
    const stage = this.axis.parent;
    const viewport = this.mask.parent;
    if (!this.#dragging || !stage || !viewport) return;
    const { worldWidth } = this.options;
    // Clamped in world units, then converted back for the line: with the viewport at 100 and scale
    // 2, a pointer at 900 means world x 400, cut to a worldWidth of 300, which is 700 on the
    // screen.
    const x = Math.min(worldWidth, Math.max(0, viewport.toLocal(event.global).x));
    this.axis.x = stage.toLocal(viewport.toGlobal({ x, y: 0 })).x;
    this.drawMask(x);
  };

  onDragEnd = () => {
    // A release that ends no drag must not call onUpdate.
    if (!this.#dragging) return;
    this.#dragging = false;
    this.axis.alpha = 1;
    if (!this.interactiveIcon) this.drawAxis();
    this.options.onUpdate();
  };

  clear(): void {
    this.mask.destroy();
    this.axis.destroy();
  }
}
