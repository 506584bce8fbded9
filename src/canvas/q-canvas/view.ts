import type { PointLike } from '@/geometry/point';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, VIEWPORT_EVENT, ViewportAlignOption } from '../enums';
import type { AppConfig } from './canvas-app';
import type { ElementQuery } from './display-layer';
import type { CanvasOptions, PointerInteractionConfig } from './options';
import type { QCanvas } from './q-canvas';
import { uncoverFittedDrawing } from './uncover';
import type { SelectionTransformer } from '../tools/transformer/selection-transformer';

type ViewportConfig = Parameters<QCanvas['viewport']['updateViewportConfig']>[0];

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

/** Zoom, size, background and the settings that the page changes while it runs. */
export class ViewMixin {
  setZoom(this: QCanvas, scaled: number, center?: PointLike): void {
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
    const worldChanged = viewportWidth !== viewport.worldWidth || viewportHeight !== viewport.worldHeight;
    viewport.resize(width, height, viewportWidth, viewportHeight, scaleMode);
    this.gridPlugin?.updateConfig({ width: viewportWidth, height: viewportHeight, ...gridOption });
    if (worldChanged) this.emit(CANVAS_EVENT.VIEWPORT_RESIZE, { viewportWidth, viewportHeight, id: this.id });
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
    const box = this.app.view?.getBoundingClientRect();
    return this.viewport.toLocal({ x: point.x - (box?.left ?? 0), y: point.y - (box?.top ?? 0) });
  }

  // ---- background

  /** The camera's picture of the work area; without a picture only its placement changes. */
  updateBackdrop(this: QCanvas, placement?: Record<string, unknown>, image?: unknown): void {
    this.viewport.updateBackgroundImage(placement, image);
    this.emit(CANVAS_EVENT.UPDATE_BACKDROP_RESULT, !!this.viewport.backgroundSprite);
  }

  setLocalBackdrop(this: QCanvas, image: unknown, options?: Record<string, unknown>): void {
    if (image) this.viewport.setLocalBackgroundImage(image, options);
    else if (options) this.viewport.updateLocalBackgroundImage(options);
  }

  destroyBackdrop(this: QCanvas): void {
    this.viewport.destroyBackgroundImage();
    this.emit(CANVAS_EVENT.UPDATE_BACKDROP_RESULT, false);
  }

  /** What lies beneath the elements, one pixel for each millimetre of the work area. */
  takeBackgroundPicture(this: QCanvas): HTMLCanvasElement {
    const { bgLayer, worldWidth, worldHeight } = this.viewport;
    return this.app.extract(bgLayer, { region: { x: 0, y: 0, width: worldWidth, height: worldHeight } });
  }

  backgroundVisible(this: QCanvas): boolean {
    return !!this.viewport.backgroundSprite?.visible;
  }

  showBackground(this: QCanvas): void {
    if (this.viewport.backgroundSprite) this.viewport.backgroundSprite.visible = true;
  }

  hideBackground(this: QCanvas): void {
    if (this.viewport.backgroundSprite) this.viewport.backgroundSprite.visible = false;
  }

  // ---- settings

  updateViewportConfig(this: QCanvas, config: ViewportConfig): void {
    this.viewport.updateViewportConfig({ gridInstance: this.gridPlugin.gridInstance, ...config });
  }

  updateAppConfig(this: QCanvas, { backdrop }: AppConfig): void {
    if (backdrop) this.app.stage.updateBg(backdrop, this.app.screen);
  }

  updateSelectorConfig(this: QCanvas, { active }: { active?: boolean }): void {
    if (active !== undefined) this.selector.toggleActive(active);
  }

  updateTextCurveConfig(this: QCanvas, config: Record<string, unknown>): void {
    const handle = this.textCurve;
    if (handle?.options) Object.assign(handle.options, config);
  }

  updatePointerConfig(this: QCanvas, config: PointerInteractionConfig): void {
    this.multiSelectEnabled = config.multiSelect?.enabled ?? this.multiSelectEnabled;
    this.groupSelectEnabled = config.groupSelect?.enabled ?? this.groupSelectEnabled;
    this.hoverEnabled = config.hoverEnabled ?? this.hoverEnabled;
    this.lockSelectEnabled = config.lockSelectEnabled ?? this.lockSelectEnabled;
    this._accuratePointSelect = config.accuratePointSelectEnabled ?? this._accuratePointSelect;
  }

  updateTransformerConfig(this: QCanvas, config: Partial<TransformerConfig>): void {
    for (const key of TRANSFORMER_KEYS)
      if (config[key] !== undefined) Object.assign(this.transformer, { [key]: config[key] });
  }

  /** Shows or hides the selection frame and lets it be used or not. */
  setEnableTransformer(this: QCanvas, enabled: boolean): void {
    this.transformer.visible = enabled;
    if (enabled) this.transformer.updateGroupBounds();
  }
  toggleTransformer(this: QCanvas, enabled: boolean): void {
    this.setEnableTransformer(enabled);
  }

  /** Plug-ins that are there hear of the value at once, later ones when they come. */
  updateKVXGlobalConf(this: QCanvas, key: string, value: unknown): void {
    this.kvxGlobalConf.set(key, value);
    for (const plugin of this.plugins) plugin.updateKVXGlobalConf?.(this.kvxGlobalConf);
  }

  getConfig(this: QCanvas): CanvasOptions {
    const { worldWidth, worldHeight } = this.viewport;
    return {
      ...this.canvasOptions,
      viewportConfig: { ...this.canvasOptions.viewportConfig, worldWidth, worldHeight },
    };
  }

  /** Lets the user pick a point of the work area; the answer ends it. */
  setupAssistantEle(this: QCanvas, options: Record<string, unknown> = {}): (confirm?: boolean) => void {
    return this.viewport.setupAssistantEle({ gridInstance: this.gridPlugin.gridInstance, ...options });
  }

  /** A notice to the plug-ins around an operation that replaces elements. */
  sendOperationMessage(
    this: QCanvas,
    type: string,
    data: { addIDs: string[]; removeIDs: string[] },
    phase: 'before' | 'after',
    actionTag?: string | null,
  ): void {
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: CANVAS_EVENT.OPERATION_EXEC,
      data: { type, data, phase, actionTag },
    });
  }
}

const TRANSFORMER_KEYS = [
  'rotateEnabled',
  'translateEnabled',
  'handleEnabled',
  'wireframeEnabled',
  'outWireframeEnabled',
  'enableDBClick',
  'wireframeStyle',
] as const;
type TransformerConfig = Pick<SelectionTransformer, (typeof TRANSFORMER_KEYS)[number]>;
