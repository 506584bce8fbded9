import { computed, nextTick, ref, shallowRef, watch } from 'vue';
import { gmtBatchTemplateVarReport } from '@/platform/analytics/editor-events';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import type { TextKey } from '@/texts';
import { ResultCanvases } from '../arrange/result-canvases';
import { BatchTemplateService, batchTemplateModalVisible } from '../batch-template-service';
import type { BatchTemplateData } from '../data/batch-template-data';
import { IEntryType, TABS } from '../names';
import { tell } from './messages';

export interface WizardStep {
  key: TABS;
  label: TextKey;
}
const STEPS: readonly WizardStep[] = [
  { key: TABS.STEP_ONE, label: 'v2_2.set_variable' },
  { key: TABS.STEP_TWO, label: 'v2_2.associate_data' },
  { key: TABS.STEP_THREE, label: 'v2_1.import_to_canvas' },
];

/** Each time the wizard opens, it has steps of its own, however soon that follows the last time. */
interface Opening {
  number: number;
  /** Of the canvas that was shown. */
  data: BatchTemplateData;
  hasShownResults: boolean;
}

function findRepeatedNames({ varList }: BatchTemplateData): string[] {
  const names = varList.map(({ name }) => name);
  return [...new Set(names.filter((name, index) => names.indexOf(name) !== index))];
}

/** The way through the wizard. */
export function useWizardSteps() {
  const editor = useEditorStore();
  const opening = shallowRef<Opening>();
  const data = computed(() => opening.value?.data);
  const step = ref<TABS>(TABS.EMPTY);
  const results = shallowRef<ResultCanvases>();

  const isProcessing = computed(() => data.value?.entryType === IEntryType.BATCH_PROCESSING);
  const steps = computed(() => (isProcessing.value ? STEPS.slice(0, 2) : STEPS));
  /** Nothing follows the last step. */
  const next = computed(() => steps.value[steps.value.findIndex(({ key }) => key === step.value) + 1]?.key);
  const isNoVar = computed(() => !data.value?.varList.length);

  function enter(entered: TABS): void {
    const { data: table, hasShownResults } = opening.value!;
    if (entered === TABS.STEP_THREE) {
      results.value = new ResultCanvases(table, { isFirst: !hasShownResults });
      opening.value!.hasShownResults = true;
    }
    // The table shows it, too, where nobody has exchanged anything.
    else BatchTemplateService.readTemplate(table);
    step.value = entered;
    table.setLastStep(entered);
    if (entered === TABS.STEP_TWO)
      gmtBatchTemplateVarReport(table.varList.map(({ type, attr }) => ({ type, ...attr })));
  }

  /** However it comes about: what the steps were made from stays. */
  function leave(): void {
    step.value = TABS.EMPTY;
    void results.value?.dispose();
    results.value = undefined;
  }

  function open(): void {
    const table = BatchTemplateService.batchTemplateData;
    if (!table) {
      batchTemplateModalVisible.value = false;
      return;
    }
    editor.exitCanvasAllEditing();
    table.syncVarListWithCanvas(true);
    opening.value = { number: (opening.value?.number ?? 0) + 1, data: table, hasShownResults: false };
    BatchTemplateService.openExtraBatchPanel();
    const isKnown = !isNoVar.value && steps.value.some(({ key }) => key === table.lastStep);
    if (!isKnown || table.lastStep === TABS.STEP_ONE) enter(TABS.STEP_ONE);
    // A table that was thrown away is made anew in the second step.
    else enter(table.tableData.top?.size ? table.lastStep : TABS.STEP_TWO);
  }
  watch(batchTemplateModalVisible, isVisible => (isVisible ? open() : leave()), { flush: 'sync' });
  // A machine's screens take the place of everything else.
  watch(
    () => neighbours.device.ext?.reactiveData?.processing?.visible,
    isVisible => {
      if (isVisible) BatchTemplateService.cancelExtraBatchPanel();
    },
  );

  function mayGoTo(wanted: TABS): boolean {
    if (wanted !== TABS.STEP_ONE && isNoVar.value) {
      tell('warning', 'v2_1.variable_go_next');
      return false;
    }
    if (step.value !== TABS.STEP_ONE) return true;
    if (wanted === TABS.STEP_THREE) {
      tell('warning', 'batch.data_first');
      return false;
    }
    const repeated = findRepeatedNames(data.value!);
    if (!repeated.length) return true;
    const namesakes = data.value!.varList.filter(({ name }) => name === repeated[0]);
    if (repeated.length === 1 && namesakes.length === 2) BatchTemplateService.updateSelected(namesakes[1].id);
    tell('warning', 'v2_1.xxx_please_change', { XXX: repeated.join(', ') });
    return false;
  }

  async function goTo(wanted: TABS): Promise<void> {
    if (step.value === TABS.EMPTY || wanted === step.value || !mayGoTo(wanted)) return;
    const [before, own] = [step.value, opening.value];
    leave();
    await nextTick();
    if (!batchTemplateModalVisible.value || own !== opening.value) return;
    if (before !== TABS.STEP_THREE) BatchTemplateService.destroyToolCanvas();
    enter(wanted);
  }

  return { opening, data, results, step, steps, next, isProcessing, isNoVar, goTo };
}
