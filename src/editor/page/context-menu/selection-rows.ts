/*
 * Makes the menu rows that the canvas and the object list have in common, each caller giving its
 * own id endings where ids differ. contextItem turns a command into a row, and the other functions
 * group such rows by topic. The state of the selection is read while the rows are built, so they
 * have to be made anew each time a menu opens.
 */
import { h } from 'vue';
import { isSelected, type CommandId } from '@/editor/commands';
import { commandItem, getDividerOption, type MenuItem } from '@/editor/commands/menus/menu-items';
import { VectorTypes } from '@/project/editor-constants';
import { useEditorStore } from '@/project/stores/editor-store';
import { useObjectStyleStore } from '@/project/stores/object-style-store';
import { t } from '@/texts';
import { SvgIcon } from '@/ui/icons';
import { commands } from '@/editor/commands';
import ColorList from '../layers/color-list.vue';
import { moveToLayer, type LayerPlace } from '../layers/layer-actions';

/** The row of a command in a menu that a right-click opens. */
export const contextItem = (command: CommandId, key: string, id?: string, more: Partial<MenuItem> = {}): MenuItem =>
  commandItem(command, key, { id, ...more }, 'context');

export const arrangeRow = (): MenuItem => ({
  key: 'zorder',
  id: 'layer_zorder',
  label: t('editor.context_menu.layer'),
  children: (['frontLayer', 'backwardLayer', 'forwardLayer', 'backLayer'] as const).map(command =>
    contextItem(command, command, `${command}_context`, {
      // The icon comes from the command's own entry, so each of these four commands has to have
      // one there; the assertion hides a missing icon from the type check.
      icon: () => h(SvgIcon, { name: commands[command].icon!, size: '20px' }),
    }),
  ),
});

/**
 * Releasing needs a compound path within the selection on top of the vector types; both conditions
 * are checked when the menu is built.
 */
export const compoundPathRows = (): MenuItem[] => [
  contextItem('makeCompoundPath', 'makeCompoundPath', 'compoundPathCreate', { show: isSelected(VectorTypes, 2) }),
  contextItem('releaseCompoundPath', 'releaseCompoundPath', 'compoundPathRelease', {
    label: t('editor.context_menu.release_compound_path_context'),
    show: isSelected(VectorTypes) && useEditorStore().selected.hasCompoundPath,
  }),
];

/** `place` ends the ids. */
export function maskRows(place: string): MenuItem[] {
  // A mask that can be modified hides the row that creates one. The other two rows pass no
  // condition here.
  const canModify = useEditorStore().currentState.bitmapMask === 'can-modify';
  return [
    contextItem('imaging.editMask', 'modifyBitmapMask', `maskEdit_${place}`),
    contextItem('imaging.releaseMask', 'releaseBitmapMask', `maskRelease_${place}`),
    contextItem('imaging.createMask', 'buildBitmapMask', `makeClippingMask_${place}`, { show: !canModify }),
  ];
}

/** The colours of the layers that the selection can go to. */
export function layerRows(close: () => void): MenuItem[] {
  // An empty list also leaves out the divider, so callers can spread the result without checking.
  if (!useObjectStyleStore().showLayerUI) return [];
  const onUpdateDisplaysLayer = (layer: LayerPlace) => {
    // A rendered component has no onSelected of its own, so the menu is closed here, before the
    // selection is moved.
    close();
    moveToLayer(layer, 'right_click_menu');
  };
  return [
    getDividerOption(),
    {
      key: 'moveToLayer',
      type: 'render',
      render: () =>
        h('div', { class: 'context-menu__layers' }, [
          t('editor.layer.move_to'),
          h(ColorList, { onUpdateDisplaysLayer }),
        ]),
    },
  ];
}
