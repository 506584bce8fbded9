/*
 * Gives menus, buttons and keys their commands on the current canvas, each passed on to one of its
 * operations. Without a canvas those calls do nothing. Commands for snapping, unit and grid write
 * to settings instead, and so work without a canvas.
 */
import type { PointLike } from '@/geometry/point';
import { gtmFlipOperation, gtmLayerAndObjectList } from '@/platform/analytics/editor-events';
import { useSettingsLocal } from '@/platform/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { UNIT_TYPE } from '@/protocol/units';
import { nextZoom } from '../../canvas-view/zoom-step';
import { QCanvasManager } from '../../canvases/registry';
import { useGridOptions } from './getters';
import type { EditorState } from './state';

/** Commands that one operation of the current canvas carries out, and its view. */
export const canvasCommandActions = (state: EditorState) => {
  // A function, not a constant: these actions are made once, while the current canvas changes.
  const canvas = () => QCanvasManager.canvas;
  // Obtained once and shared by the commands below, which change the setting by assigning to the
  // ref.
  const snapping = useSettingsLocal(SETTING_CACHE_KEYS.SettingEnableSnapping);
  const unit = useSettingsLocal(SETTING_CACHE_KEYS.SettingUnit);
  const grid = useGridOptions();

  // `x` carries the number of top entries in the tree.
  const trackList = (type: string) =>
    gtmLayerAndObjectList({
      mode: 'object_list',
      location: 'right_click_menu',
      type,
      x: state.treeData.value.length,
    });

  // Steps from the zoom the canvas itself reports. Two quick clicks thus make two steps, the
  // second starting from the result of the first.
  function editorIncreaseScaled(zoomIn: boolean): void {
    const one = canvas();
    if (!one) return;
    // The state follows a moment later: too late for quick clicks.
    one.setZoom(nextZoom(one.viewport.scaled, zoomIn));
  }

  return {
    createGroup: (): void => canvas()?.createGroup(),
    breakGroup: (): void => canvas()?.breakGroup(),
    lock(): void {
      const one = canvas();
      // The toggle runs first, and what it returns names the event. Without a canvas nothing is
      // tracked.
      if (one) trackList(one.toggleLockState() ? 'lock' : 'unlock');
    },
    toggleDisplayVisible(): void {
      const one = canvas();
      if (one) trackList(one.toggleVisibleState() ? 'show' : 'hide');
    },
    showInvisible: (): void => canvas()?.showInvisible(),
    editorUndo: (): void => canvas()?.undo(),
    editorRedo: (): void => canvas()?.redo(),
    alignGraphics: (type: string): void => canvas()?.align(type),
    layerOperation: (operation: string): void => canvas()?.changeSelectedLayer(operation),
    flipOperation(axis: 'flipX' | 'flipY'): void {
      gtmFlipOperation({ result: 'success', type: axis });
      // The axis becomes the key: `flipX` gives `{ flipX: true }`, so the other axis is not
      // mentioned.
      canvas()?.flipSelected({ [axis]: true });
    },
    editorCanvasTranslateSelected: (offset: PointLike): void => canvas()?.translateSelected(offset),
    editorSetZoom: (zoom: number): void => canvas()?.setZoom(zoom),
    editorSetScaledFit: (option?: string): void => canvas()?.setViewportToFit(option),
    // Makes a preview that stays provisional until `batchCreateFinish` keeps it or takes it away.
    editorCanvasBatchCreate: ({ type, params }: { type: string; params: unknown }): void =>
      canvas()?.batchCreateOnTemp(type, params),
    /** `true` takes the preview away again. */
    batchCreateFinish: (cancel?: boolean): unknown => canvas()?.finishBatchCreate({ cancel, groupTogether: true }),
    removeRulerGuide(argument?: unknown): void {
      // The cast describes the one method needed. Both the plugin and the method may be absent,
      // and then nothing happens.
      const ruler = canvas()?.getPluginByName('ruler') as { removeRulerGuide?(given: unknown): void } | undefined;
      ruler?.removeRulerGuide?.(argument);
    },

    editorIncreaseScaled,
    toggleSnapping(): void {
      snapping.value = !snapping.value;
    },
    changeUnit(): void {
      // Millimetres become inches; any other value becomes millimetres.
      unit.value = unit.value === UNIT_TYPE.MM ? UNIT_TYPE.IN : UNIT_TYPE.MM;
    },
    toggleGridVisible(): void {
      // A new object with the colour carried over, so that the change arrives as an assignment to
      // the setting.
      grid.value = { ...grid.value, isShow: !grid.value.isShow };
    },
    updateGridColor(color: 'strong' | 'normal' | 'weak'): void {
      // Choosing a colour also switches on a grid that was hidden.
      grid.value = { color, isShow: true };
    },
  };
};
