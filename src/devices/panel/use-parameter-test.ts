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

  const CLOSE_DELAY = 400;
  const isParamTest = computed(() => extraApp.extraAppPanelVisible && extraApp.activePanel === ExtraApp.ParamTest);
  function cancelParamTest(): void {
    editor.batchCreateFinish(true);
    setTimeout(() => {
      extraApp.closePanel();
      useLeftPanelStore().updateCurrentPanel(LeftPanel.None, true);
    }, CLOSE_DELAY);
  }
  function submitParamTest(data: unknown): void {
    connector.dataSource?.updateParamTest(data);
    neighbours.materials.setReportData?.({ isTestMatrix: true });
    cancelParamTest();
  }

  return { isParamTest, cancelParamTest, submitParamTest };
}
