import type { Component } from 'vue';
import { isCommandEnabled } from '@/editor/commands';
import { DISPLAY_TYPE } from '@/platform';
import { useEditorStore, type SelectionSummary } from '@/project';
import AlignSection from './align-section.vue';
import ObjectStyle from './object-style.vue';
import QuickAction from './quick-action.vue';
import TransformSection from './transform-section.vue';

export interface DesignSection {
  id: string;
  component: Component;
  attrs?: Record<string, unknown>;
  /** Shown for every selection when absent. */
  visible?(selected: SelectionSummary): boolean;
}

const { LINE, RECT, CIRCLE, POLYGON, PATH, PEN, TEXT, BITMAP } = DISPLAY_TYPE;
export const VectorTypes = [LINE, RECT, CIRCLE, POLYGON, PATH, PEN];
export const boolEnabledTypes = [...VectorTypes, TEXT];

const only =
  (types: readonly string[], least: number, most = Infinity) =>
  ({ data, countByType }: SelectionSummary) =>
    countByType.only([...types]) && data.length >= least && data.length <= most;

const conditions: Record<string, DesignSection['visible']> = {
  bool: only(boolEnabledTypes, 2),
  compoundPath: only(VectorTypes, 2),
  clipMask: () => useEditorStore().currentState.bitmapMask === 'can-build',
  bitmap: only([BITMAP], 1, 1),
  text: only([TEXT], 1),
  textWeld: only([TEXT], 1, 1),
  vector: only(VectorTypes, 1, 1),
  style: () => useEditorStore().currentViewType !== 'laser',
  quickAction: () => isCommandEnabled('group') || isCommandEnabled('ungroup'),
};

const components: Record<string, Omit<DesignSection, 'id' | 'visible'>> = {
  positionAndSize: { component: TransformSection },
  align: { component: AlignSection },
  style: { component: ObjectStyle },
  quickAction: { component: QuickAction },
  vectorEditPosition: {
    component: TransformSection,
    attrs: { showSize: false, showRotation: false, showCornerRadius: false },
  },
};

/** Gives a place of the strip its content. */
export function provideDesignSection(id: string, component: Component, attrs?: Record<string, unknown>): void {
  components[id] = { component, attrs };
}

const inOrder = (ids: string[]) => (): DesignSection[] =>
  ids.flatMap(id => (components[id] ? { id, ...components[id], visible: conditions[id] } : []));

export const getNormalModeSections = inOrder([
  ...['positionAndSize', 'align', 'bool', 'compoundPath', 'clipMask'],
  ...['bitmap', 'text', 'textWeld', 'vector', 'style', 'quickAction'],
]);
export const getVectorEditModeSections = inOrder([
  ...['vectorEditPosition', 'vectorEditAlign', 'AnchorType', 'vectorEditTools'],
]);
export const getCompoundPathEditModeSections = inOrder(['positionAndSize', 'align']);
export const getMaskEditModeSections = inOrder(['positionAndSize']);

export const isShown = ({ visible }: DesignSection, selected: SelectionSummary): boolean =>
  visible?.(selected) !== false;
