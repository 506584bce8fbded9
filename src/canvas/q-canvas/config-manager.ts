import EventEmitter from 'eventemitter3';
import { DEFAULT_DISPLAY_CONFIG } from '../defaults';
import { CONFIG_EVENT } from '../enums';

/** What every element gets when it enters the canvas. */
export interface DisplayConfig {
  hoverColor?: number;
  originLayerData?: Record<string, LayerEntry>;
  viewType?: string;
  layerTag?: string;
  layerColor?: string;
  enableShowFill?: boolean;
  fillColor?: number;
  lineColor?: number;
  [key: string]: unknown;
}

/** How an element shows the way in which it is processed. */
export interface ProcessingLook {
  isFill?: boolean;
  lineColor?: number;
  fillColor?: number;
}

export interface LayerEntry {
  name: string;
  order: number;
  visible: boolean;
}

/** Emits `DISPLAY_CONFIG_CHANGE` with the new configuration. */
export class CanvasConfigManager extends EventEmitter {
  #displayConfig: DisplayConfig = { ...DEFAULT_DISPLAY_CONFIG, originLayerData: {} };

  get displayConfig(): DisplayConfig {
    return this.#displayConfig;
  }
  /** Takes the keys that are given and keeps the rest. */
  set displayConfig(config: DisplayConfig) {
    this.#displayConfig = { ...this.#displayConfig, ...config };
    this.emit(CONFIG_EVENT.DISPLAY_CONFIG_CHANGE, this.#displayConfig);
  }

  update(config: DisplayConfig): void {
    this.displayConfig = config;
  }
}
