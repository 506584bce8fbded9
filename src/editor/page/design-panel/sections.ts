/*
 * Decides which sections the design panel offers in each editing mode, and which of them show for
 * a selection. A mode's function turns a fixed list of ids into sections, in the order of that
 * list. The id ties the parts together: it finds the component and attributes, first among the
 * features and then in the map here, and also the condition for showing. `isShown` evaluates that
 * condition later, with the selection at hand.
 */
import { isCommandEnabled, isSelected } from '@/editor/commands';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { VectorLikeTypes, VectorTypes } from '@/project/editor-constants';
import { useEditorStore } from '@/project/stores/editor-store';
import type { SelectionSummary } from '@/project/stores/editor/state';
import { features, type Section } from '@/project/feature';
import AlignSection from './align-section.vue';
import CommandButtons from './command-buttons.vue';
import ObjectStyle from './object-style.vue';
import { pathSections } from './path-sections';
import TransformSection from './transform-section.vue';

export interface DesignSection extends Section {
  id: string;
  /** Shown for every selection when absent. */
  visible?(selected: SelectionSummary): boolean;
}

const { TEXT, BITMAP } = DISPLAY_TYPE;

/**
 * Holds the arguments back until the section is asked whether it is visible, so that `isSelected`
 * judges the selection of that moment and not the one at loading.
 */
const only =
  (...condition: Parameters<typeof isSelected>) =>
  () =>
    isSelected(...condition);

/**
 * Keys must equal the section ids. An id without an entry, such as `align`, shows for every
 * selection. `clipMask`, `bitmap`, `text` and `textWeld` have a condition here but no component in
 * the map below: they appear when a feature supplies one.
 */
const conditions: Record<string, DesignSection['visible']> = {
  bool: only(VectorLikeTypes, 2),
  compoundPath: only(VectorTypes, 2),
  clipMask: () => useEditorStore().currentState.bitmapMask === 'can-build',
  bitmap: only([BITMAP], 1, 1),
  text: only([TEXT], 1),
  textWeld: only([TEXT], 1, 1),
  vector: only(VectorTypes, 1, 1),
  style: () => useEditorStore().currentViewType !== 'laser',
  relief: () => isCommandEnabled('relief.preview'),
  // One enabled command is enough to keep the strip.
  quickAction: () => (['outline', 'group', 'ungroup'] as const).some(isCommandEnabled),
};

const SectionPropsMap: Record<string, Section> = {
  positionAndSize: { component: TransformSection },
  align: { component: AlignSection },
  style: { component: ObjectStyle },
  ...pathSections,
  vectorEditPosition: {
    component: TransformSection,
    attrs: { showSize: false, showRotation: false, showCornerRadius: false },
  },
};

function getSectionProps(id: string): DesignSection | undefined {
  // A feature's section takes precedence over the one here with the same id.
  const section = features.sections[id] ?? SectionPropsMap[id];
  // `visible` comes after the spread, so the table of conditions has the last word, also when it
  // holds nothing for the id.
  return section && { id, ...section, visible: conditions[id] };
}
/**
 * An id that has no section becomes an empty list, which `flatMap` drops, so the lists below may
 * name sections that no feature has added.
 */
const getSectionListProps = (ids: string[]): DesignSection[] => ids.flatMap(id => getSectionProps(id) ?? []);

export const getNormalModeSections = () =>
  getSectionListProps([
    'positionAndSize',
    'align',
    'bool',
    'compoundPath',
    'clipMask',
    'bitmap',
    'text',
    'textWeld',
    'vector',
    'style',
    'relief',
    'quickAction',
  ]);
export const getVectorEditModeSections = () =>
  getSectionListProps(['vectorEditPosition', 'vectorEditAlign', 'AnchorType', 'vectorEditTools']);
export const getCompoundPathEditModeSections = () => getSectionListProps(['positionAndSize', 'align']);
export const getMaskEditModeSections = () => getSectionListProps(['positionAndSize']);

/**
 * Nothing but an explicit false hides a section: without a condition the call gives undefined,
 * which counts as shown.
 */
export const isShown = ({ visible }: DesignSection, selected: SelectionSummary): boolean =>
  visible?.(selected) !== false;

/**
 * Compared by component, not by id: all strips made of `CommandButtons` count as lasting, while
 * `ObjectStyle` doesn't.
 */
const LASTING: unknown[] = [TransformSection, AlignSection, CommandButtons];
/** It stands also while nothing is selected; others read what they edit. */
export const isLasting = ({ component }: DesignSection): boolean => LASTING.includes(component);
