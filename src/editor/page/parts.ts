import { shallowReactive, type Component } from 'vue';
import type { LeftPanel } from '@/project';

/** What other areas show inside the editor's page. What isn't there has no button either. */
export interface EditorParts {
  leftPanels: Partial<Record<LeftPanel, Component>>;
  /** The machine's side: its panel, and the buttons below it. */
  rightPanel?: Component;
  processButtons?: Component;
  collapsedRightPanel?: Component;
  /** At the right end of the top bar. */
  headerEnd?: Component;
  /** At the left end of the bottom bar. */
  bottomBar?: Component;
  /** Above the drawing, clipped where the rulers begin. */
  canvasOverlays: Component[];
  /** Dialogs and floating panels; each decides itself when it shows. */
  dialogs: Component[];
}

export const editorParts = shallowReactive<EditorParts>({ leftPanels: {}, canvasOverlays: [], dialogs: [] });

/** Called before the page is mounted. Lists and panels add to those that are there. */
export function provideEditorParts({ leftPanels, canvasOverlays, dialogs, ...single }: Partial<EditorParts>): void {
  Object.assign(editorParts, single);
  if (leftPanels) editorParts.leftPanels = { ...editorParts.leftPanels, ...leftPanels };
  if (canvasOverlays) editorParts.canvasOverlays = [...editorParts.canvasOverlays, ...canvasOverlays];
  if (dialogs) editorParts.dialogs = [...editorParts.dialogs, ...dialogs];
}
