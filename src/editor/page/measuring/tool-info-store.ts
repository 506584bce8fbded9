/*
 * Shares the findings of a tool with the panel that displays them; the measuring tool replaces
 * `data` as a whole with each new result.
 */
import { defineStore } from 'pinia';
import { ref } from 'vue';

export interface ToolInfoEntry {
  attr: 'length' | 'start' | 'end';
  /** Millimetres. */
  value?: number | { x: number; y: number };
}

/**
 * Makes new entries at each call, so that no two measurements share them. An entry without a value
 * isn't measured yet.
 */
export const emptyMeasurement = (): ToolInfoEntry[] => [{ attr: 'length' }, { attr: 'start' }, { attr: 'end' }];

/** What the tool in the extra panel has found out. */
export const useToolInfoStore = defineStore('toolInfoStore', () => {
  const visible = ref(false);
  const title = ref('');
  const icon = ref('');
  const data = ref<ToolInfoEntry[]>([]);
  return {
    visible,
    title,
    icon,
    data,
    setEditToolInfoPanel(info: { visible?: boolean; title?: string; icon?: string; data?: ToolInfoEntry[] }): void {
      // Fields left out keep what they had, while false and an empty text do take effect, since
      // `??` passes over null and undefined alone.
      visible.value = info.visible ?? visible.value;
      title.value = info.title ?? title.value;
      icon.value = info.icon ?? icon.value;
      data.value = info.data ?? data.value;
    },
  };
});
