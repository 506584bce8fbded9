import { isCommandEnabled } from '@/editor/commands';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { useEditorStore, type SelectionSummary } from '@/project';
import { features, type Section } from '@/project/feature';
import AlignSection from './align-section.vue';
import ObjectStyle from './object-style.vue';
import QuickAction from './quick-action.vue';
import TransformSection from './transform-section.vue';

export interface DesignSection extends Section {
  id: string;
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

const ownSections: Record<string, Section> = {
  positionAndSize: { component: TransformSection },
  align: { component: AlignSection },
  style: { component: ObjectStyle },
  quickAction: { component: QuickAction },
  vectorEditPosition: {
    component: TransformSection,
    attrs: { showSize: false, showRotation: false, showCornerRadius: false },
  },
};

const sectionOf = (id: string): Section | undefined => features.sections[id] ?? ownSections[id];

const inOrder = (ids: string[]) => (): DesignSection[] =>
  ids.flatMap(id => {
    const section = sectionOf(id);
    return section ? { id, ...section, visible: conditions[id] } : [];
  });

export const getNormalModeSections = inOrder([
  ...['positionAndSize', 'align', 'bool', 'compoundPath', 'clipMask'],
  ...['bitmap', 'text', 'textWeld', 'vector', 'style', 'quickAction'],
]);
export const getVectorEditModeSections = inOrder([
  ...['vectorEditPosition', 'vectorEditAlign', 'AnchorType', 'vectorEditTools'],
]);
export const getCompoundPathEditModeSections = inOrder(['positionAndSize', 'align']);
export const getMaskEditModeSections = inOrder(['positionAndSize', 'maskEditing']);

export const isShown = ({ visible }: DesignSection, selected: SelectionSummary): boolean =>
  visible?.(selected) !== false;
