/*
 * Links the events that a machine's package sends to the stores and services of the page. Status
 * reports, keep-alive messages and step names are handed straight on. A request to mark a position
 * opens a short session instead: it listens on the canvas, the package and the window at once, and
 * whichever ends it first takes the listeners down and sends the answer.
 */
import { ASSISTANT_EVENT } from '@/canvas/enums';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import type { DeviceExtension, DeviceInfo, Values } from '@/project/device-extension';

/** Lets the user pick a point on the canvas for the machine's package, which is answered exactly once. */
function markPosition(ext: DeviceExtension, options: Values): void {
  const editor = useEditorStore();
  const { canvas } = editor;
  if (!canvas) {
    ext.emit('MARK_POSITION_DONE', { isCancel: true });
    return;
  }
  // The ids are kept before the selection is cleared, because end selects the same elements again.
  const selected = (canvas.selected as { id: string }[]).map(({ id }) => id);
  canvas.clearSelected();
  const remove = canvas.setupAssistantEle(options);
  editor.editorSetMarkStatus(true);

  let isDone = false;
  const end = (answer: unknown) => {
    // A picked point is followed by the delayed cancel of the same pointerup, so a second call has
    // to do nothing.
    if (isDone) return;
    isDone = true;
    canvas.off(ASSISTANT_EVENT.GET_POSITION, take);
    ext.off('MARK_POSITION_CANCEL', cancel);
    ext.off('disconnect', cancel);
    removeEventListener('pointerup', cancelLater);
    remove();
    ext.emit('MARK_POSITION_DONE', answer);
    canvas.selectSpecDisplays(selected);
    // Marking stays on until the current event has been handled, so listeners that still run in it
    // find the status set.
    setTimeout(() => editor.editorSetMarkStatus(false));
  };
  const take = (point: unknown) => end(point);
  const cancel = () => {
    // Without this check the late cancel after a picked point would still replace the keep-alive
    // message.
    if (isDone) return;
    const { mode = '' } = neighbours.device.dataSource?.getDeviceFormValues?.() ?? {};
    useMessageStore().setKeepAlive(ext.config.modeMsgTip?.[mode] ?? '');
    end({ isCancel: true });
  };
  // The point itself is told in the same event, after this listener.
  const cancelLater = () => setTimeout(cancel);
  canvas.on(ASSISTANT_EVENT.GET_POSITION, take);
  ext.on('MARK_POSITION_CANCEL', cancel);
  ext.on('disconnect', cancel);
  addEventListener('pointerup', cancelLater);
}

/** What packages of machine models tell the page. */
export function setupDeviceExtEvent(ext: DeviceExtension): void {
  ext.on('MARK_POSITION', (options: Values) => markPosition(ext, options));
  ext.on('UPDATE_DEVICE_INFO', (report: Partial<DeviceInfo>) => {
    neighbours.device.updateCurrentData?.(report).catch((error: unknown) => logger.error('=> device status', error));
  });
  ext.on('SET_KEEP_ALIVE_MESSAGE', (message: unknown) => useMessageStore().setKeepAlive(message));
  ext.on('UPDATE_STEP', (step: string) => neighbours.job.useProcessingStore?.().updateStepName(step));
}
