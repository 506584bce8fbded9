/*
 * Builds a submenu whose rows replace the selection with the elements that share the size, the
 * paint or both of the selected one. Each row holds a search that runs on a click, not when the
 * menu is built: sizes are compared on the canvas elements, paints through the colour store. The
 * result is an empty list, which callers can spread, unless exactly one element with an id is
 * selected and the layer UI is off.
 */
import { h } from 'vue';
import { getDividerOption, type MenuItem } from '@/editor/commands/menus/menu-items';
import { useEditorStore } from '@/project/stores/editor-store';
import { useObjectStyleStore } from '@/project/stores/object-style-store';
import { useSettingStore } from '@/project/stores/setting-store';
import { t, type TextKey } from '@/texts';
import { CollectorType, type CollectorKind } from './collect-colours';
import { useColorCollectorStore } from './color-collector-store';

const { FillAndStroke, Fill, Stroke } = CollectorType;

/** Where a printer has no layers: selects what looks like the one selected element. */
export function sameAttributeRows(): MenuItem[] {
  const editor = useEditorStore();
  const [one, ...others] = editor.selected.data;
  if (!one?.id || others.length > 0 || useObjectStyleStore().showLayerUI) return [];
  const { fractionDigits, scale } = useSettingStore().unit;

  // The store rebuilds its index in this call, so a paint changed just before is taken into
  // account.
  const painted = (type: CollectorKind) => useColorCollectorStore().getSameAttributeDisplayIds(one.id!, type);
  const sized = (): string[] => {
    // Compares sizes as text in the user's unit, rounded to its digits: with scale 1 and 2 digits,
    // 10.001 and 10.004 both give 10.00 and match. Width comes first, so 10 by 20 doesn't match 20
    // by 10.
    const sizeOf = ({ width = 0, height = 0 }) =>
      [width, height].map(length => (length * scale).toFixed(fractionDigits)).join();
    const elements = editor.canvas?.getInteractiveElements() ?? [];
    // Looks the element up among the canvas's interactive ones, so both sides of the comparison
    // come from the same list; if it isn't there, nothing matches.
    const wanted = elements.find(({ id }) => id === one.id);
    return wanted ? elements.filter(element => sizeOf(element) === sizeOf(wanted)).map(({ id }) => id) : [];
  };
  const both = () => {
    // Where the element has only a fill or only a stroke, the store answers for that one alone.
    // With neither, this set is empty and so is the result.
    const ids = new Set(painted(FillAndStroke));
    return sized().filter(id => ids.has(id));
  };
  const row = (key: string, label: TextKey, find: () => string[], isEnabled = true): MenuItem => ({
    key,
    id: key,
    label: t(label),
    disabled: !isEnabled,
    onSelected() {
      const ids = find();
      // An empty result leaves the selection as it is instead of clearing it.
      if (ids.length > 0) editor.canvas?.updateSelectedByIds(ids);
    },
  });
  // A paint that is present but switched off counts as missing, which disables its row.
  const [hasFill, hasStroke] = [one.fill?.visible === true, one.stroke?.visible === true];
  return [
    {
      key: 'selectSame',
      id: 'select_same',
      label: t('editor.v1_0.select_same'),
      children: [
        row('allSame', 'editor.v1_0.all_same', both),
        getDividerOption(),
        row('size', 'editor.v1_0.size_2', sized),
        getDividerOption(),
        {
          key: 'colour',
          type: 'render',
          render: () => h('small', { class: 'context-menu__heading' }, t('editor.v1_0.color_3')),
        },
        row('fillAndStroke', 'editor.v1_0.fill_stroke_2', () => painted(FillAndStroke), hasFill && hasStroke),
        row('fill', 'editor.v1_0.fill_3', () => painted(Fill), hasFill),
        row('stroke', 'editor.v1_0.stroke_3', () => painted(Stroke), hasStroke),
      ],
    },
  ];
}
