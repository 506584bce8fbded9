import { onScopeDispose, ref, watch } from 'vue';
import { UNREADABLE_FILE, uploadProjectFile } from '@/cloud/project-file';
import { gtmUploadCloud } from '@/platform/analytics/application-events';
import { checkLogin } from '@/platform/check-login';
import { useNetwork } from '@/platform/use-network';
import { t } from '@/texts';
import { useUserStore } from '../stores/user-store';
import { useMySpaceStore } from './my-space-store';
import { useSpaceNotices } from './use-space-notices';

const SPACE_FULL = 90002;

/** Project files of this computer go to My Space one after the other. */
export function useSpaceUploads() {
  const user = useUserStore();
  const space = useMySpaceStore();
  const { messages, handleError, tellUnreadable } = useSpaceNotices();
  const uploadLoading = ref(false);
  const isStorageFullModalVisible = ref(false);
  /** An upload that was given up when the network went: its end is told already. */
  let given = 0;

  async function uploadCloudFile(file: File): Promise<boolean> {
    const mine = ++given;
    uploadLoading.value = true;
    try {
      await uploadProjectFile(file, user.account);
      gtmUploadCloud({ size: file.size, result: 'success', fileType: 'project', type: '' });
      messages.success(t('cloud.upload_succeeded'));
      space.triggerRefresh().catch(handleError);
      return true;
    } catch (error) {
      if (mine !== given) return false;
      const { code } = Object(error) as { code?: unknown };
      if (code === UNREADABLE_FILE) tellUnreadable();
      else if (code === SPACE_FULL) isStorageFullModalVisible.value = true;
      else handleError(error);
      return false;
    } finally {
      if (mine === given) uploadLoading.value = false;
    }
  }

  /** The first file that fails ends it. */
  async function upload(files: readonly File[]): Promise<void> {
    if (!user.hasToken) {
      await checkLogin().catch(() => undefined);
      return;
    }
    for (const file of files) if (file.name.endsWith('.kvx') && !(await uploadCloudFile(file))) return;
  }

  const stop = watch(useNetwork().isOnline, isOnline => {
    if (isOnline || !uploadLoading.value) return;
    given++;
    uploadLoading.value = false;
    messages.error(t('cloud.upload_failed'));
  });
  onScopeDispose(stop);

  return { uploadLoading, isStorageFullModalVisible, upload };
}
