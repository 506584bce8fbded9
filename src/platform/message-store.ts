import type { TextKey } from '@/texts/text-keys';
import { defineStore } from 'pinia';
import { markRaw, reactive, ref, type VNodeChild } from 'vue';

export type MessageType = 'success' | 'error' | 'info' | 'warning' | 'loading';

export interface MessageLink {
  labelI18nKey: TextKey;
  href?: string;
  onClick?: () => unknown;
  onClose?: () => void;
  closable?: boolean;
}

/** One toast. Its texts are keys of the catalogue. */
export interface MessageEntry {
  key?: string;
  type?: MessageType;
  contentI18nKey?: TextKey;
  contentI18nArgs?: Record<string, string>;
  options?: {
    /** In milliseconds; 0 keeps the message until it is destroyed. */
    duration?: number;
    keepAliveOnHover?: boolean;
    class?: string;
    onAfterLeave?: () => void;
    [name: string]: unknown;
  };
  render?: { textI18nKey: TextKey; contentI18nArgs?: Record<string, string>; link: MessageLink };
  contentNode?: VNodeChild | (() => VNodeChild);
}

/** A message that is on the screen. */
export interface ShownMessage {
  destroy: () => void;
  [name: string]: any;
}

const LEAVE_DELAY = 3000;

/** Toasts of the page. Anybody pushes entries; the page's message outlet shows them. */
export const useMessageStore = defineStore('messageStore', () => {
  const msgKey = ref('');
  const list = reactive<Record<string, MessageEntry>>({});
  const messageReactiveMap = reactive<Record<string, ShownMessage>>({});
  const keepAlive = ref<any>(null);

  function pushMessage(entry: MessageEntry): void {
    const key = entry.key || String(Date.now());
    list[key] = entry.contentNode
      ? { ...entry, contentNode: markRaw(Object(entry.contentNode) as object) as never }
      : entry;
    msgKey.value = key;
  }

  function destroyMessage({ key, immediateClose = false }: { key: string; immediateClose?: boolean }): void {
    delete list[key];
    const shown = messageReactiveMap[key];
    if (!shown) return;
    delete messageReactiveMap[key];
    if (immediateClose) shown.destroy();
    else setTimeout(() => shown.destroy(), LEAVE_DELAY);
  }

  function destroyAllMessage(): void {
    const shown = Object.values(messageReactiveMap);
    for (const key of Object.keys(list)) delete list[key];
    for (const key of Object.keys(messageReactiveMap)) delete messageReactiveMap[key];
    for (const message of shown) message.destroy();
  }

  function setKeepAlive(value: any): void {
    keepAlive.value = value;
  }

  return { msgKey, list, messageReactiveMap, keepAlive, pushMessage, destroyMessage, destroyAllMessage, setKeepAlive };
});

export const messageStore = useMessageStore;
