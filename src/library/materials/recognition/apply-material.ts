import { gtmQrMaterialResultApply } from '@/platform/analytics/editor-events';
import { getSupportModeList } from '@/platform/materials';
import { useMessageStore } from '@/platform/message-store';
import type { Material } from '@/protocol/materials';
import { deviceValues } from '@/project/device-values';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import type { Materials } from './find-material';
import type { RecognitionState } from './recognition-state';

const EFFECT_TIME = 5000;

/** Uses a material that was recognised, in a mode that fits it. */
export function applyMaterial(state: RecognitionState, materials: Materials) {
  /** Gives the mode that it has switched to, true when none was needed, false when the machine has none for it. */
  async function applyMaterialAdjustProcessingMode(record: Material): Promise<string | boolean> {
    const supported = getSupportModeList(record, materials.productID.value);
    const isFit = supported.includes(String(deviceValues.mode));
    const offered = neighbours.device.ext?.processingModes ?? [];
    const mode = isFit ? undefined : supported.find(name => offered.some(({ value }) => value === name));
    if (!isFit && !mode) {
      useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'v2_4.materials_try_recognizing' });
      return false;
    }
    if (mode) {
      // The canvas takes its present material along to the new mode first.
      await materials.setDeviceFormValues.value?.('mode', { value: mode });
    }
    materials.importProjectMaterial([record]);
    materials.updateMaterial(record.id);
    gtmQrMaterialResultApply(1);
    return mode ?? true;
  }

  /** Takes back what was done after the first steps, as long as nothing else has been done since. */
  function undoAfter(stepsBefore: number): () => Promise<void> {
    const history = useOperationStore();
    const applied = () => history.operationStack.slice(0, history.stackPointer);
    const own = applied().slice(stepsBefore);
    return async () => {
      for (const step of own.reverse()) {
        if (applied().at(-1) !== step) return;
        await history.undo();
      }
    };
  }

  async function applyAtOnce(record: Material): Promise<void> {
    const stepsBefore = useOperationStore().stackPointer;
    const result = await applyMaterialAdjustProcessingMode(record);
    if (!result) return;
    const hasSwitched = typeof result === 'string';
    const undo = undoAfter(stepsBefore);
    useMessageStore().pushMessage({
      type: 'success',
      options: { keepAliveOnHover: true },
      render: {
        textI18nKey: hasSwitched ? 'v2_7.settings_recommended_material' : 'v2_7.settings_recommended_material_2',
        link: { labelI18nKey: 'v2_4.undo', onClick: undo },
      },
    });
    state.isShowSwitchMaterialEffect.value = true;
    state.isShowSwitchModeEffect.value = hasSwitched;
    setTimeout(() => {
      state.isShowSwitchMaterialEffect.value = false;
      state.isShowSwitchModeEffect.value = false;
    }, EFFECT_TIME);
  }

  return { applyMaterialAdjustProcessingMode, applyAtOnce };
}
