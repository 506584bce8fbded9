/*
 * Adds the shapes panel to the left panels; its code is loaded when it is first rendered.
 */
import { defineAsyncComponent } from 'vue';
import { LeftPanel } from '@/project/stores/left-panel-store';
import type { Feature } from '@/project/feature';

export const shapes: Feature = {
  editorParts: { leftPanels: { [LeftPanel.ShapeList]: defineAsyncComponent(() => import('./shapes-panel.vue')) } },
};
