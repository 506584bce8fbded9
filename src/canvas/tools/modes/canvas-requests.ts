import type EventEmitter from 'eventemitter3';
import type { PluginMessage } from '../../contracts';
import { BUILD_IN_PLUGIN_EVENT } from '../../enums';

const { MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;

export type PluginEmitter = EventEmitter & { readonly name: string };

/** Sends a request and gives the canvas's whole answer, which arrives while the request is being sent. */
function requestAnswer(plugin: PluginEmitter, eventName: string, send: () => void): PluginMessage | undefined {
  let answer: PluginMessage | undefined;
  const listen = (message: PluginMessage) => {
    if (message?.eventName === eventName && !('data' in message)) answer ??= message;
  };
  plugin.on(MESSAGE_TO_PLUGIN, listen);
  try {
    send();
  } finally {
    plugin.off(MESSAGE_TO_PLUGIN, listen);
  }
  return answer;
}

/** Asks the canvas on behalf of one plug-in, which alone hears the answer. */
export function askMain(plugin: PluginEmitter, eventName: string, data?: unknown): PluginMessage | undefined {
  return requestAnswer(plugin, eventName, () => tellMain(plugin, eventName, data));
}

export function tellMain(plugin: PluginEmitter, eventName: string, data?: unknown): void {
  plugin.emit(MESSAGE_TO_MAIN, { eventName, data, source: plugin.name });
}

/** The first element with an id, on the canvas or among what an edit mode works on. */
export function queryElement<T>(plugin: PluginEmitter, id: string | undefined): T | undefined {
  if (!id) return undefined;
  const found = askMain(plugin, 'QUERY', { targets: [id] })?.result as { map: Map<string, T | T[]> } | undefined;
  const held = found?.map.get(id);
  return Array.isArray(held) ? held[0] : held;
}

/** The id that everything recorded for the present action carries. */
export function pendingRecordId(plugin: PluginEmitter): string | null {
  let id: string | null = null;
  tellMain(plugin, 'GENERATOR_RECORD_ID', { cb: (value: string) => (id = value) });
  return id;
}
