/*
 * Zooms, fits and resizes the view, and converts points of the page into points of the work area.
 * The viewport does the geometry; the methods here add the events and keep the drawing clear of
 * what lies over the canvas. After a fit, uncoverFittedDrawing has to run, because fitting moves
 * the view without regard to an open window. The canvas itself keeps only the drag flag, the scale
 * mode and the offsets of a pending resize.
 */
import type { PointLike } from '@/geometry/point';
import { CANVAS_EVENT, VIEWPORT_EVENT, ViewportAlignOption } from '../enums';
import type { ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';
import { uncoverFittedDrawing } from './uncover';

/**
 * The plain width and height are those of the screen area, while viewportWidth and viewportHeight
 * are those of the work area. What is left out keeps its present size.
 */
export interface ResizeViewportOptions {
  width?: number;
  height?: number;
  viewportWidth?: number;
  viewportHeight?: number;
  gridOption?: Record<string, unknown>;
  scaleMode?: string;
  viewportWorldPadding?: Partial<Record<'top' | 'right' | 'bottom' | 'left', number>>;
}

const SIDES = ['top', 'right', 'bottom', 'left'] as const;

/** Which part of the drawing is seen, and how large. */
export class ViewMixin {
  setZoom(this: QCanvas, scaled: number, center?: PointLike): void {
    // Zero, negative, infinite and NaN scales are ignored, and no event is sent for them.
    if (!Number.isFinite(scaled) || scaled <= 0) return;
    this.viewport.setZoom(scaled, center ?? true);
    this.viewport.emit(VIEWPORT_EVENT.ZOOMED, { viewport: this.viewport });
  }

  setViewportToFit(this: QCanvas, option: string = ViewportAlignOption.AUTO): void {
    this.viewport.align(option);
    uncoverFittedDrawing(this);
  }

  setViewportCenter(this: QCanvas): void {
    this.viewport.align(ViewportAlignOption.CENTER);
  }

  setDisplaysToFit(this: QCanvas, query: ElementQuery): void {
    this.viewport.focusDisplay(this.getViewportDisplayObjects(query));
    uncoverFittedDrawing(this);
  }

  toWheelMode(this: QCanvas): void {
    this.isDragMode = false;
    this.viewport.toWheelMode();
  }

  toDragMode(this: QCanvas): void {
    this.isDragMode = true;
    this.viewport.toDragMode();
  }

  toZoomMode(): void {}

  resizeViewport(this: QCanvas, options: ResizeViewportOptions): void {
    const { viewport } = this;
    const {
      width = viewport.screenWidth,
      height = viewport.screenHeight,
      viewportWidth = viewport.worldWidth,
      viewportHeight = viewport.worldHeight,
      gridOption,
      scaleMode = ViewportAlignOption.AUTO,
      viewportWorldPadding,
    } = options;
    this.scaleMode = scaleMode;
    // This has to be compared before viewport.resize, after which the old size is gone.
    const worldChanged = viewportWidth !== viewport.worldWidth || viewportHeight !== viewport.worldHeight;
    viewport.resize(width, height, viewportWidth, viewportHeight, scaleMode);
    // gridOption is spread last, so it can overrule the size of the work area for the grid.
    this.gridPlugin?.updateConfig({ width: viewportWidth, height: viewportHeight, ...gridOption });
    if (worldChanged) this.emit(CANVAS_EVENT.VIEWPORT_RESIZE, { viewportWidth, viewportHeight, id: this.id });
    // A copy is taken so that the comparison below holds even if the viewport changes its padding
    // object in place.
    const before = { ...viewport.worldPadding };
    viewport.setWorldPadding(viewportWorldPadding);
    const padding = viewport.worldPadding;
    if (SIDES.some(side => before[side] !== padding[side]))
      this.emit(CANVAS_EVENT.VIEWPORT_WORLD_PADDING_CHANGE, padding);
    if (viewport.isRezieAlign) uncoverFittedDrawing(this);
  }

  /** The page's panels have changed their size: the work area stays where it is on the screen. */
  resizeCanvas(this: QCanvas, change: { lw?: number; rw?: number; th?: number; bh?: number } = {}): void {
    // What the strip above takes away is no longer to be kept free for it.
    this.viewport.offsetY -= change.th ?? 0;
    this.pendingResizeOffset = { rw: change.rw, bh: change.bh };
    this.app.queueResize();
    this.pendingResizeOffset = null;
  }

  resizeCanvasTo(this: QCanvas, element: HTMLElement): void {
    this.app.resizeTo = element;
  }

  render(this: QCanvas): void {
    this.app.queueResize();
  }

  clientPointToViewportPoint(this: QCanvas, point: PointLike): PointLike {
    // Client coordinates count from the browser window's corner, so the canvas's own corner is
    // taken off first. With the canvas at 69, a client x of 129 becomes 60, which toLocal then
    // converts for the viewport's position and zoom. Without a view nothing is taken off.
    const box = this.app.view?.getBoundingClientRect();
    return this.viewport.toLocal({ x: point.x - (box?.left ?? 0), y: point.y - (box?.top ?? 0) });
  }
}
