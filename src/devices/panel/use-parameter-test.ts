import { computed } from 'vue';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { ExtraApp, useExtraAppStore } from '@/project/stores/extra-app-store';
import { LeftPanel, useLeftPanelStore } from '@/project/stores/left-panel-store';
import { useConnectorStore } from '../connector/connector-store';

/** A test card in place of the drawing, to try parameters out. */
export function useParameterTest() {
  const connector = useConnectorStore();
  const editor = useEditorStore();
  const extraApp = useExtraAppStore();

  const isParamTest = computed(() => extraApp.extraAppPanelVisible && extraApp.activePanel === ExtraApp.ParamTest);
  /** What is a mere preview until then goes. */
  function cancelParamTest(): void {
    editor.batchCreateFinish(true);
    extraApp.closePanel();
    useLeftPanelStore().updateCurrentPanel(LeftPanel.None, true);
  }
  function submitParamTest(data: unknown): void {
    connector.dataSource?.updateParamTest(data);
    neighbours.materials.setReportData?.({ isTestMatrix: true });
    // The card that `data` tells of is part of the drawing by now: there is nothing left to take back.
    cancelParamTest();
  }

  return { isParamTest, cancelParamTest, submitParamTest };
}
