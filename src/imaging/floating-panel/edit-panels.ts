import { shallowReactive, type Component } from 'vue';
import type { EditDragglePanelType } from '@/project';

type PanelKind = Exclude<EditDragglePanelType, ''>;

/** What the floating panel can show. A panel may expose `cancel`, which takes back what wasn't applied. */
export const editPanels = shallowReactive<Partial<Record<PanelKind, Component>>>({});

export function provideEditPanels(panels: Partial<Record<PanelKind, Component>>): void {
  Object.assign(editPanels, panels);
}
