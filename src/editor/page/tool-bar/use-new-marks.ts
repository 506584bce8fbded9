import { useStorage } from '@vueuse/core';
import { h, type Component } from 'vue';
import { KvxTag } from '@/ui';

/** Where it is stored that the user has seen a tool. */
const KEYS = {
  imagora: 'AI_NEW_TAG',
  designs: 'SW_NEW_TAG',
  templates: 'TP_NEW_TAG',
  applications: 'APPLICATION_CENTER_TAG_2.4.2',
};
export type NewTool = keyof typeof KEYS;

/** Marks on tools that the user has not seen yet. */
export function useNewMarks() {
  const useMark = (tool: NewTool) => useStorage(KEYS[tool], 'show', undefined, { writeDefaults: false, flush: 'sync' });
  const marks = {
    imagora: useMark('imagora'),
    designs: useMark('designs'),
    templates: useMark('templates'),
    applications: useMark('applications'),
  };
  const markOf = (tool: NewTool, dot = false): Component | undefined => {
    if (marks[tool].value !== 'show') return undefined;
    return () =>
      h(KvxTag, { class: ['tool-bar__mark', { 'is-word': !dot }], ...(dot ? { isPoint: true } : { text: 'New' }) });
  };
  /** Stored in the words that other versions write; all but "show" hide it. */
  const hideMark = (tool: NewTool) => {
    marks[tool].value = tool === 'templates' ? 'hidden' : 'hiden';
  };
  return { markOf, hideMark };
}
