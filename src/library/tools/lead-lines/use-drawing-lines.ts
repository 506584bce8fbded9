/*
 * Ties the buttons and tabs for manual lead lines to the store and the canvas. A button sets the
 * mode in the store and starts it in the package; the watcher then corrects the store by what the
 * canvas really runs. Leaving the view ends the mode.
 */
import { onBeforeUnmount, watch } from 'vue';
import { SUB_EDIT_MODE } from '@/canvas/enums';
import { gtmTangentLineManualGenerate } from '@/platform/analytics/editor-events';
import { ManualModeType } from '@/protocol/lead-lines';
import { useEditorStore } from '@/project/stores/editor-store';
import { TangentOptType, useTangentLineStore } from './tangent-line-store';

/** Draws and clears single lead lines by hand. */
export function useDrawingLines() {
  const editor = useEditorStore();
  const store = useTangentLineStore();

  function endManual(): void {
    store.finishCurMode({ needRecord: true });
    store.manualModeType = '';
  }

  function toggle(mode: ManualModeType): void {
    if (mode === ManualModeType.DRAW) gtmTangentLineManualGenerate();
    // The button of the running mode works as its off switch.
    if (store.manualModeType === mode) {
      endManual();
      return;
    }
    // Only on entering the sub mode: going from DRAW to CLEAR stays within it.
    if (editor.subOpMode !== SUB_EDIT_MODE.TANGENT_LINE_EDIT) editor.forceUpdateTreeOnce = true;
    store.manualModeType = mode;
    store.updateTangentLineEditMode(mode, { needRecord: true });
  }

  function choose(tab: TangentOptType): void {
    store.tangentOptType = tab;
    // Clearing goes on when the automatic tab is opened, while drawing ends.
    if (tab === TangentOptType.AUTO && store.manualModeType !== ManualModeType.CLEAR) endManual();
  }

  // The canvas leads: undo and Escape end the tool too.
  watch(
    () => [editor.subOpMode, editor.subOpModeOtherData] as const,
    ([mode]) => {
      if (mode !== SUB_EDIT_MODE.TANGENT_LINE_EDIT) {
        store.manualModeType = '';
        return;
      }
      const running = editor.canvas?.modeManager.curSubEditMode?.curPlugin?.mode as ManualModeType | undefined;
      // When the plugin reports no mode, the one that `toggle` has set stays.
      if (running) store.manualModeType = running;
      if (running === ManualModeType.DRAW) store.tangentOptType = TangentOptType.MANUAL;
    },
    { immediate: true },
  );
  onBeforeUnmount(() => {
    store.finishCurMode({ needRecord: true });
    store.highlightLine([]);
  });

  return { toggle, choose };
}
