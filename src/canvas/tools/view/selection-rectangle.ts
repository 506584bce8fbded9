/*
 * Shows a rectangle while an area is being dragged and emits its two corners at the end. The calls
 * run start, update, end; done hides the rectangle and also serves to cancel. While inactive,
 * start, update and end do nothing.
 */
import type { PointLike } from '@/geometry/point';
import { DEFAULT_SELECTOR_CONFIG } from '../../defaults';
import { GraphicsNode, type ScenePointerEvent } from '../../scene';

/**
 * Not 0, since a zero scale gives a matrix without an inverse.
 */
const AT_REST = 0.01;
/** Screen pixels; a smaller rectangle was a click. */
const LEAST = 5;

/** The translucent rectangle of a selection by area. It draws itself and reports its corners; the canvas selects. */
export class SelectionRectangle extends GraphicsNode {
  readonly config: { fillColor: number; fillAlpha: number; active: boolean };

  constructor(config: Partial<SelectionRectangle['config']> = {}) {
    super();
    this.config = { ...DEFAULT_SELECTOR_CONFIG, ...config };
    this.name = 'SELECTOR';
    this.visible = false;
    this.scale.set(AT_REST);
  }

  toggleActive(flag: boolean): void {
    this.config.active = flag;
  }

  start(point: PointLike): void {
    const { active, fillColor, fillAlpha } = this.config;
    if (!active) return;
    this.visible = true;
    this.scale.set(AT_REST);
    this.clear()
      .lineStyle({ native: true, color: fillColor, alpha: Math.min(1, fillAlpha * 4) })
      .beginFill(fillColor, fillAlpha)
      .drawRect(0, 0, 1, 1);
    this.position.copyFrom(point);
    this.emit('SELECTING_VIEWPORT_ELEMENTS', true);
  }

  update(point: PointLike): void {
    // The drawn square is 1 by 1, so the scale is the size: from (100, 100) to (160, 140) it is 60
    // by 40. Dragging left or up makes it negative.
    if (this.config.active && this.visible) this.scale.set(point.x - this.x, point.y - this.y);
  }

  end(point: PointLike, event?: ScenePointerEvent): void {
    if (!this.config.active) return;
    const { width, height } = this.getBounds();
    if (this.visible && width > LEAST && height > LEAST)
      this.emit('SELECT_VIEWPORT_ELEMENTS', this.position.clone(), { x: point.x, y: point.y }, event);
    this.done();
  }

  done(): void {
    this.visible = false;
    this.scale.set(AT_REST);
    this.emit('SELECTING_VIEWPORT_ELEMENTS', false);
  }
}
