import { BUILD_IN_PLUGIN_EVENT } from '../../enums';
import type { CanvasPlugin, PluginMessage } from '../contracts';

const { MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;

/** Sends a request for a plug-in and returns the canvas's answer; nothing when there is none. */
export function askCanvas(plugin: CanvasPlugin | undefined, eventName: string, data?: unknown): unknown {
  let answer: PluginMessage | undefined;
  const listen = (message: PluginMessage) => {
    if (message.eventName === eventName) answer = message;
  };
  plugin?.on?.(MESSAGE_TO_PLUGIN, listen);
  plugin?.emit?.(MESSAGE_TO_MAIN, { eventName, data, source: plugin.name });
  plugin?.off?.(MESSAGE_TO_PLUGIN, listen);
  return answer?.result;
}
