import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { updateSide } from '../stores/update-side';
import { useModelsStore } from './models/models-store';
import { qrcodeRecognitionModels } from './models/qrcode-recognition-models';

/** What the user sees comes first. */
const FIRST_CHECK = 3000;

/** Looks for newer versions of the application and its models. */
export function startUpdates(): void {
  const log = (error: unknown) => logger.error('=> updates', error);
  updateSide.models = useModelsStore();
  setTimeout(() => {
    postMessageToMain(MAIN_PROCESS_EVENT.CheckUpdate).catch(log);
    void qrcodeRecognitionModels.checkModels();
    useModelsStore().checkSupport().catch(log);
  }, FIRST_CHECK);
}
