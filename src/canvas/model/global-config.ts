import EventEmitter from 'eventemitter3';
import { GLOBAL_CONFIG_EVENT } from '../enums';

class GlobalConfig extends EventEmitter {
  readonly config: { enableFill: boolean; [option: string]: unknown } = { enableFill: true };

  /** Whether shapes may be shown filled at all. */
  get enableFill() {
    return this.config.enableFill;
  }
  set enableFill(value: boolean) {
    this.config.enableFill = value;
    this.emit(GLOBAL_CONFIG_EVENT.ENABLE_FILL, value);
  }
}

export const GlobalCanvasConfig = new GlobalConfig();

/** Takes options over quietly: only writing `enableFill` itself tells the listeners. */
export function updateGlobalConfig(options: Partial<typeof GlobalCanvasConfig.config>): void {
  Object.assign(GlobalCanvasConfig.config, options);
}
