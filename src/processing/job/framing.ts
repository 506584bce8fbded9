import { fileHelper } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { useProjectStore } from '@/project/stores/project-store';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { whileAwake } from '@/protocol/while-awake';
import { machine, untilDisconnected } from '../machine';

/** Starts or stops the way round the job. Stopping goes straight to the machine. */
export async function frame({ running, inPreview = false }: { running: boolean; inPreview?: boolean }): Promise<void> {
  const { ext } = machine;
  if (!ext) return;
  try {
    if (running) {
      await ext.stopWalkBorder();
      return;
    }
    if (!ext.dataParser && !inPreview) return;
    // Whoever closes a slow computer meanwhile doesn't expect the head to move once it is open again.
    const gcode = await whileAwake(async () => {
      if (!ext.againProcess) await ext.gcodeBuilder.walkBorderGcode();
      const { taskManager, deviceInfo } = ext;
      const { border } = ext.againProcess ? taskManager.getTask(deviceInfo.snCode) : taskManager.tempTask;
      return fileHelper.readGcode(border);
    });
    // Whoever has gone to another tab meanwhile isn't in front of this one's machine.
    const tabId = useProjectStore().projectID;
    if ((await postMessageToMain(COMMON_VIEW_EVENT.IsActiveTab, { tabId })) === false) return;
    await untilDisconnected(ext, ext.startWalkBorder(gcode));
  } catch (error) {
    logger.error('Error in walkBorder=>', error);
    throw error;
  }
}
