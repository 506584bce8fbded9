/*
 * Leads from the editor to the lead line package of the connected device. The methods collect ids
 * or elements from the canvas, end a running mode where that matters, and pass the work on;
 * results come back from the package. Without a package these calls do nothing and give undefined,
 * which callers must expect. The two refs hold the chosen tab and the running manual mode, which
 * the views share.
 */
import { uniq } from 'lodash-es';
import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import { EDIT_MODE } from '@/canvas/enums';
import type { LeadLineAnswer, LeadLineEntry, ManualModeType, TangentLineType } from '@/protocol/lead-lines';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';

export enum TangentOptType {
  AUTO = 'AUTO',
  MANUAL = 'MANUAL',
}

/**
 * SUCCESS is 0 and thus falsy, so compare with the member instead of testing for truth.
 */
export enum Check_Result {
  SUCCESS = 0,
  FAIL = 1,
  OTHER = 2,
}

type Recording = { needRecord?: boolean };

/** The machine's package makes the lead lines; this is the way to it. */
export const useTangentLineStore = defineStore('tangentLineStore', () => {
  const tangentOptType = ref(TangentOptType.AUTO);
  const manualModeType = ref<ManualModeType | ''>('');
  const extTangentLine = computed(() => neighbours.device.ext?.tangentLine);
  // Read at each call, so that the store does not hold on to an earlier canvas; there may be none.
  const canvas = () => useEditorStore().canvas;
  const all = () => canvas()?.getInteractiveElements() ?? [];

  async function generateAuto(
    given: string[],
    settings: { tangentLineType: TangentLineType; length: number },
    options?: Recording,
  ): Promise<LeadLineAnswer | undefined> {
    const editor = useEditorStore();
    let ids = given;
    // Ending a mode can change what is selected, so the given ids are dropped here and the
    // selection is read from the canvas afterwards.
    if (editor.subOpMode || editor.opMode !== EDIT_MODE.SELECT) {
      canvas()?.finishCurMode();
      ids = canvas()?.selected.map(({ id }) => id) ?? [];
    }
    return extTangentLine.value?.generateAuto(uniq(ids), settings, options);
  }

  async function checkTangentLine(
    given?: { id: string }[],
  ): Promise<{ code: Check_Result; result?: LeadLineEntry[]; displays?: { id: string }[] }> {
    // Has to come before the elements are read, so that the check sees them as the ended mode
    // leaves them.
    canvas()?.finishCurMode();
    const displays = given ?? all();
    const result = await extTangentLine.value?.checkTangentLine({ displays });
    if (!result) return { code: Check_Result.OTHER, result };
    // The package lists what it objects to: an empty list is SUCCESS, one entry is enough for
    // FAIL. No list at all, as without a package, has become OTHER above.
    return { code: result.length ? Check_Result.FAIL : Check_Result.SUCCESS, result, displays };
  }

  function getTangentLineEditPlugin() {
    const { ext } = neighbours.device;
    return ext?.canvasPlugin?.TangentLineEditPlugin?.update({ ext, mode: 'AUTO' });
  }
  function getTangentLineViewPlugin() {
    const { ext } = neighbours.device;
    return ext?.canvasPlugin?.TangentLineViewPlugin?.update({ ext });
  }

  return {
    tangentOptType,
    manualModeType,
    extTangentLine,
    generateAuto,
    checkTangentLine,
    hasTangentLine: (ids: string[]) => extTangentLine.value?.isExitTangentLine(ids),
    updateTangentLineEditMode: (mode: ManualModeType, options: Recording = { needRecord: false }) =>
      extTangentLine.value?.updateTangentLineEditMode(mode, options),
    getTangentLineEditPlugin,
    getTangentLineViewPlugin,
    updateTangentMode(mode?: ManualModeType): void {
      if (mode) getTangentLineEditPlugin()?.updateMode?.(mode);
    },
    finishCurMode: (options?: Recording) => extTangentLine.value?.finishCurMode(options),
    removeTangentLine: (ids: string[], options?: Recording) => extTangentLine.value?.removeTangentLine(ids, options),
    // Works on all interactive elements, whatever is selected.
    autoRepair: (options?: Recording) => extTangentLine.value?.autoRepair(all(), options),
    highlightLine: (ids: string[], color?: string) => extTangentLine.value?.changeLineColor(ids, color),
  };
});
