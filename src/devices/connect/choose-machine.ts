import { useMessageStore } from '@/platform/message-store';
import type { DeviceExtension } from '@/project/device-extension';
import { areJobScreensShown } from '@/project/job-screens';
import { useConnectorStore } from '../connector/connector-store';

/**
 * Whether the current machine works on a job; then nothing is switched. One that was lost may be back at another port, or
 * another one has to do.
 */
export function isBusy(): boolean {
  const { ext } = useConnectorStore();
  if (!ext?.connected || !ext.isInProcessing || !ext.hasUploadGcode) return false;
  useMessageStore().pushMessage({ type: 'info', contentI18nKey: 'v2_5.wait_switching_device' });
  return true;
}

/** The last one is at the end. */
let choices: object[] = [];

/**
 * Chooses a machine, which answers in its own time. Until then somebody may choose another one, or go on to a job with
 * the present one: whether the project still follows is decided when it's there.
 */
export function chooseMachine() {
  const connector = useConnectorStore();
  const wasAtJob = areJobScreensShown();
  const choice = {
    isToFollow(ext: DeviceExtension): boolean {
      if (!connector.ext || ext === connector.ext) return true;
      const isAtJob = areJobScreensShown() && !wasAtJob;
      return choice === choices.at(-1) && !isAtJob && !isBusy();
    },
    /** It can't be reached: the one before may still come. */
    giveUp: () => void (choices = choices.filter(other => other !== choice)),
  };
  choices.push(choice);
  return choice;
}
