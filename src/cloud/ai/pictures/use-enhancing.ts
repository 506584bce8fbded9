/*
 * Starts the sharpening of a bitmap after a chain of checks: connection, sign-in, then credits.
 * The bitmap is marked as being processed only during these checks; the mark is gone before the
 * task itself is created.
 */
import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { useNetwork } from '@/platform/use-network';
import { useBitmapCloudStore } from '@/project/stores/bitmap-cloud-store';
import { BITMAP_ACTION_TYPE, useBitmapStore } from '@/project/stores/bitmap-store';
import { useCreditsDialog } from '@/project/credits/credits-dialog';
import { projectSource } from '@/recovery/project-source';
import { useImagoraPanelStore } from '../panel-store';
import { REQUIRED_CREDITS } from './limits';
import { checkNetworkConnection } from './result-picture';
import { createImageEnhanceTask, findWaitingPicture, OFFLINE } from './sharpen';
import { tell } from './task-messages';

/** For components: sharpens a bitmap once the user is signed in and has the credits. */
export function useEnhancing() {
  const { showCreditsWarning } = useCreditsDialog('enhance');
  const bitmaps = useBitmapStore();
  const store = useImagoraPanelStore();

  // Charges nothing; it tells whether sharpening may go on, and shows the reason for some refusals
  // itself. A failed or abandoned sign-in ends silently.
  async function isPaid(id: string): Promise<boolean> {
    if (!useNetwork().isOnline.value) {
      tell('error', OFFLINE);
      return false;
    }
    const user = await checkLogin().catch(() => undefined);
    if (!user?.userInfo?.uid) return false;
    // Found before the balance is looked at, so a picture that is already waiting goes on even
    // with too few credits.
    if (findWaitingPicture(id)) return true;
    await store.initUserCredits();
    // The user may have changed while the balance was loading, and it must not decide for another
    // account.
    if (projectSource().account.uid !== user.userInfo.uid) return false;
    if (store.userCredits >= REQUIRED_CREDITS) return true;
    showCreditsWarning();
    return false;
  }

  async function enhance(id: string): Promise<void> {
    bitmaps.setImageProcessStatus(id, BITMAP_ACTION_TYPE.IMAGE_ENHANCE);
    try {
      if (!(await isPaid(id))) return;
    } catch (error) {
      logger.warn('=> sharpening', error);
      // The connection is checked anew, since it may have been lost after the first check.
      tell('error', (await checkNetworkConnection()) ? 'editor.v1_0.aiFilter.generationFailed' : OFFLINE);
      return;
    } finally {
      bitmaps.setImageProcessStatus(id);
    }
    const originBase64 = useBitmapCloudStore().getDisplayJSON(id, { texture: true })?.base64 as string | undefined;
    if (originBase64) await createImageEnhanceTask({ id, originBase64 });
  }

  return { enhance };
}
