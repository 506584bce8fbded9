import { logger } from '@/platform/logger';
import type { DeviceExtension } from '@/project/device-extension';

/**
 * Stops the beam first and asks then. Who changes their mind goes on where the machine stood still.
 */
export async function cancelAfterAsking(
  ext: DeviceExtension,
  { isRunning, ask }: { isRunning: boolean; ask: () => Promise<boolean> },
): Promise<void> {
  const standstill = isRunning
    ? ext.pauseProcessing().then(
        () => true,
        (error: unknown) => {
          logger.error('=> pause before the question', error);
          return false;
        },
      )
    : Promise.resolve(false);
  if (await ask()) {
    await ext.cancelProcessing();
    return;
  }
  if (await standstill) await ext.continueProcess();
}
