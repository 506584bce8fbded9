import { useStorage } from '@vueuse/core';
import { h, type Component } from 'vue';
import { neighbours } from '@/project/neighbours';
import { LeftPanel } from '@/project/stores/panel-stores';
import { KvxTag } from '@/ui';
import type { PanelTool } from './operation-modes.vue';

/** Marks on tools that the user has not seen yet. */
export function useNewMarks() {
  const useMark = (key: string) => useStorage(key, 'show', undefined, { writeDefaults: false, flush: 'sync' });
  const marks = {
    imagora: useMark('AI_NEW_TAG'),
    designs: useMark('SW_NEW_TAG'),
    templates: useMark('TP_NEW_TAG'),
    applications: useMark('APPLICATION_CENTER_TAG_2.4.2'),
  };
  const markOf = (name: keyof typeof marks, dot = false): Component | undefined => {
    if (marks[name].value !== 'show') return undefined;
    return () =>
      h(KvxTag, { class: ['tool-bar__mark', { 'is-word': !dot }], ...(dot ? { isPoint: true } : { text: 'New' }) });
  };
  const toolsToDraw: PanelTool[] = [
    { panel: LeftPanel.ShapeList, title: 'editor.mode.shape', icon: 'editor-mode-shape', command: 'toggleShapes' },
    {
      panel: LeftPanel.ExternalAppList,
      title: 'editor.application_center.title',
      icon: 'editor-mode-apps',
      mark: 'applications',
      dot: true,
    },
  ];
  const readyMade: PanelTool[] = [
    {
      panel: LeftPanel.TemplateList,
      title: 'editor.v1_0.Templates',
      icon: 'editor-mode-templates',
      mark: 'templates',
      show: () => Boolean(neighbours.device.isTjDevice),
    },
    { panel: LeftPanel.Imagora, title: 'v2_2.imagora', icon: 'editor-mode-imagora', mark: 'imagora', dot: true },
  ];

  return { marks, markOf, toolsToDraw, readyMade };
}
