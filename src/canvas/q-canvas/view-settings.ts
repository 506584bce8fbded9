/*
 * Changes settings of a running canvas by handing them to the viewport, the stage, the selector,
 * the transformer or the plug-ins. Most methods take a partial configuration and leave alone what
 * it does not mention. The pointer settings and the shared plug-in values are held on the canvas
 * itself. getConfig goes the other way and reports the canvas options with the present size of the
 * work area.
 */
import type { SelectionTransformer } from '../tools/transformer/selection-transformer';
import type { AppConfig } from './canvas-app';
import type { CanvasOptions, PointerInteractionConfig } from './options';
import type { QCanvas } from './q-canvas';

type ViewportConfig = Parameters<QCanvas['viewport']['updateViewportConfig']>[0];

/** Settings of the view and the tools, which can change at any time. */
export class ViewSettingsMixin {
  updateViewportConfig(this: QCanvas, config: ViewportConfig): void {
    // The canvas's own grid comes first in the spread, so a gridInstance in the configuration
    // replaces it.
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
    // The options object is changed in place. Without a handle, or with one that has no options,
    // the configuration is dropped.
    if (handle?.options) Object.assign(handle.options, config);
  }

  updatePointerConfig(this: QCanvas, config: PointerInteractionConfig): void {
    // With ?? a false switches the setting off, while null or undefined keeps the present value.
    this.multiSelectEnabled = config.multiSelect?.enabled ?? this.multiSelectEnabled;
    this.groupSelectEnabled = config.groupSelect?.enabled ?? this.groupSelectEnabled;
    this.hoverEnabled = config.hoverEnabled ?? this.hoverEnabled;
    this.lockSelectEnabled = config.lockSelectEnabled ?? this.lockSelectEnabled;
    this._accuratePointSelect = config.accuratePointSelectEnabled ?? this._accuratePointSelect;
  }

  updateTransformerConfig(this: QCanvas, config: Partial<TransformerConfig>): void {
    // A key that is present but undefined is skipped, as Object.assign would otherwise overwrite
    // the setting with undefined.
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
    // Plug-ins get the whole map and not just the changed key, so the value has to be set before
    // this loop.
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
}

/**
 * The one list of settings that updateTransformerConfig lets through. The type below is derived
 * from it, so a key added here is accepted in both places.
 */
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
