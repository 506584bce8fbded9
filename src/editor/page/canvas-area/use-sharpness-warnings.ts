import { debounce } from 'lodash-es';
import { useMessage } from 'naive-ui';
import { h, onBeforeUnmount, watch } from 'vue';
import { CANVAS_EVENT } from '@/canvas/enums';
import { useMessageStore } from '@/platform/message-store';
import { GlobalCanvasEventHandlers } from '@/project/canvases/event-manager';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { t } from '@/texts';
import { aroundValue, canEnhance, colorOfDpi } from './picture-sharpness';

const EVENT_PAUSE = 300;
const HISTORY_PAUSE = 200;
const SETTLING_TIME = 2000;
const CHANGES = [
  CANVAS_EVENT.NEW_DISPLAYS_ADDED,
  CANVAS_EVENT.SELECTED_TRANSFORM_COMMIT,
  CANVAS_EVENT.DISPLAYS_REMOVED,
];

/** Tells of pictures that would look coarse on a garment, whenever something has changed. */
export function useSharpnessWarnings(): void {
  const editor = useEditorStore();
  const operations = useOperationStore();
  const messages = useMessageStore();
  const toast = useMessage();

  function tell(values: readonly number[]): void {
    if (!neighbours.device.isTjDevice || !values.length) return;
    if (values.length > 1) {
      const contentI18nKey = canEnhance() ? 'editor.v1_0.using_enhance_affected' : 'editor.v1_0.300_no_less';
      messages.pushMessage({ type: 'warning', contentI18nKey });
      return;
    }
    const [dpi] = values;
    const [before, after] = canEnhance()
      ? aroundValue('editor.v1_0.consider_resizing_using')
      : ['', ` dpi. ${t('editor.v1_0.300_no_less')}`];
    toast.warning(() => h('span', [before, h('b', { style: { color: colorOfDpi(dpi) } }, dpi), after]));
  }

  const check = async () => tell(await editor.updateBitmapList());
  const checkSoon = debounce(() => void check(), EVENT_PAUSE);
  const checkAfterHistory = debounce(() => void check(), HISTORY_PAUSE);
  watch(() => operations.stackPointer, checkAfterHistory);
  watch(() => editor.currentId, checkSoon);
  watch(
    () => neighbours.device.isTjDevice,
    () => tell(editor.bitmapList.map(({ dpi }) => dpi)),
  );

  const events = GlobalCanvasEventHandlers.getInstance();
  // What a project brings with it is no news.
  const begin = setTimeout(() => {
    for (const event of CHANGES) events.on(event, checkSoon);
  }, SETTLING_TIME);
  onBeforeUnmount(() => {
    clearTimeout(begin);
    for (const event of CHANGES) events.off(event, checkSoon);
    checkSoon.cancel();
    checkAfterHistory.cancel();
  });
}
