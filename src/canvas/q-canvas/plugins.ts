/*
 * Keeps the canvas's plug-ins and the displays they put on the stage or into the viewport.
 * Registering lists the plug-in, connects its messages, and then calls its optional hooks in a
 * fixed order, adding the displays they return. Those displays are remembered by plug-in name, so
 * that removal can destroy them; this relies on names being unique in the list.
 */
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { CanvasPlugin, ElementRecord } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT } from '../enums';
import { createDisplayByType } from '../model/kinds';
import { SceneNode } from '../scene';
import type { QCanvas } from './q-canvas';
import { canvasForTools } from './tool-canvas';

const { MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;

export class PluginManagerMixin {
  /** Ignored when a plug-in of the same name is there. */
  registerPlugin(this: QCanvas, plugin: CanvasPlugin): void {
    if (this.getPluginByName(plugin.name)) return;
    this.plugins.push(plugin);
    // One array under two names: what is pushed below is what `unRegisterPlugin` finds later.
    const displays: SceneNode[] = (this.pluginDisplayMap[plugin.name] = []);
    // Connected before `init`, so that messages sent from there reach the canvas.
    this.initPluginEvent(plugin);

    // Not remembered in `displays`, so removal destroys only what the two hooks below return.
    const own = plugin.getDisplayObject?.();
    if (own) this.app.stage.addChild(own);
    plugin.init?.(this.viewport, this.transformer, canvasForTools(this));
    plugin.updateKVXGlobalConf?.(this.kvxGlobalConf);
    const onStage = plugin.initStageDisplay?.(createPluginDisplay);
    if (onStage) {
      displays.push(onStage);
      this.app.stage.addChild(onStage);
    }
    const inViewport = plugin.initViewportDisplay?.(createPluginDisplay);
    if (!inViewport) return;
    const { display, targetContainer } =
      inViewport instanceof SceneNode ? { display: inViewport, targetContainer: undefined } : inViewport;
    displays.push(display);
    this.viewport.addToContainer(display, targetContainer);
  }

  /** Its messages go on to the canvas, also after the plug-in has been taken away: whoever keeps it cuts them. */
  initPluginEvent(this: QCanvas, plugin: CanvasPlugin): void {
    plugin.on?.(MESSAGE_TO_MAIN, message => this.emit(MESSAGE_TO_MAIN, message));
    plugin.on?.(MESSAGE_TO_PLUGIN, message => this.emit(MESSAGE_TO_PLUGIN, message));
  }

  unRegisterPlugin(this: QCanvas, plugin: CanvasPlugin): void {
    if (!this.plugins.includes(plugin)) return;
    // Runs first, so the plug-in may destroy its displays itself; the loop skips those.
    plugin.destroy?.();
    for (const display of this.pluginDisplayMap[plugin.name] ?? [])
      if (!display.destroyed) display.destroy({ children: true });
    delete this.pluginDisplayMap[plugin.name];
    // A new array, so a loop over the former list isn't disturbed.
    this.plugins = this.plugins.filter(other => other !== plugin);
  }

  unRegisterPluginByName(this: QCanvas, name: string): void {
    const plugin = this.getPluginByName(name);
    if (plugin) this.unRegisterPlugin(plugin);
  }

  unRegisterPluginByType(this: QCanvas, type: string): void {
    for (const plugin of this.plugins.filter(other => other.type === type)) this.unRegisterPlugin(plugin);
  }

  getPluginByName(this: QCanvas, name: string): CanvasPlugin | undefined {
    return this.plugins.find(plugin => plugin.name === name);
  }
}

/** Builds what a plug-in shows: an element that no pointer reaches, or an empty container. */
function createPluginDisplay(type: string, options?: ElementRecord): SceneNode | null | undefined {
  if (type === 'CONTAINER') return new SceneNode();
  // Written into the caller's own object, and only for paths that leave it undefined.
  if (type === DISPLAY_TYPE.PATH && options && options.maxSize === undefined) options.maxSize = 0;
  const display = createDisplayByType(type, options);
  // Passes on null or undefined, which `registerPlugin` takes as nothing to show.
  if (!display) return display;
  if (options) display.parseJSON({ enableFill: true });
  display.interactive = false;
  display.interactiveChildren = false;
  return display;
}
