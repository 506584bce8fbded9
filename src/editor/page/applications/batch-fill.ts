import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { useNetwork } from '@/platform/use-network';
import { postMessageToMain } from '@/platform/view-messages';
import { neighbours } from '@/project/neighbours';
import { ExtraApp, useExtraAppStore } from '@/project/stores/extra-app-store';
import { useProjectStore } from '@/project/stores/project-store';
import { PROCESSING_MODE } from '@/protocol/processing';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import type { TextKey } from '@/texts';

const BATCH_MODES: readonly unknown[] = [PROCESSING_MODE.BATCH_PROCESS, PROCESSING_MODE.BATCH_PROCESS_VARIABLES];
const fill = () => neighbours.device.ext?.batchFill;

/** Machines with a camera offer it; while they process a batch, that fills the material. */
export const hasBatchFill = (): boolean =>
  Boolean(fill()) && !BATCH_MODES.includes(neighbours.device.ext?.reactiveData.processingMode);

/** Without a network the machine's package does what it can by itself. */
export function batchFillState(): TextKey {
  const isOpen = useExtraAppStore().activePanel === ExtraApp.SmartFillNet;
  const mode: unknown = useNetwork().isOnline.value || isOpen ? fill()?.mode : fill()?.changeMode?.(false);
  return mode === 'LOCAL' ? 'device.common.batch_fill.tips_local' : 'device.common.batch_fill.tips_net';
}

/** False while the user is asked to sign in, or to update what recognises the material. */
export async function openBatchFill(): Promise<boolean> {
  try {
    if (useNetwork().isOnline.value && fill()?.mode !== fill()?.localName) await checkLogin();
    const { projectID: projectId } = useProjectStore();
    if ((await postMessageToMain(COMMON_VIEW_EVENT.ModelsShouldUpdate, { projectId })) !== false) return false;
  } catch (error) {
    logger.info('=> batch fill', error);
    return false;
  }
  useExtraAppStore().updateCurrentPanel(ExtraApp.SmartFillNet);
  return true;
}
