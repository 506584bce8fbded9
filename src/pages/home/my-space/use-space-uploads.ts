import { computed, onScopeDispose, reactive, ref, watch } from 'vue';
import { UNREADABLE_FILE, uploadProjectFile } from '@/cloud/project-file';
import { gtmUploadCloud } from '@/platform/analytics/application-events';
import { checkLogin } from '@/platform/check-login';
import { useNetwork } from '@/platform/use-network';
import type { Account } from '@/recovery/project-source';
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
  const isStorageFullModalVisible = ref(false);
  /** Without those that were given up when the network went: their end is told already. */
  const running = reactive(new Set<symbol>());
  const uploadLoading = computed(() => running.size > 0);

  async function uploadCloudFile(file: File, account: Account): Promise<boolean> {
    const mine = Symbol(file.name);
    running.add(mine);
    try {
      await uploadProjectFile(file, account);
      gtmUploadCloud({ size: file.size, result: 'success', fileType: 'project', type: '' });
      messages.success(t('cloud.upload_succeeded'));
      space.triggerRefresh().catch(handleError);
      return true;
    } catch (error) {
      if (!running.has(mine)) return false;
      const { code } = Object(error) as { code?: unknown };
      if (code === UNREADABLE_FILE) tellUnreadable();
      else if (code === SPACE_FULL) isStorageFullModalVisible.value = true;
      else handleError(error);
      return false;
    } finally {
      running.delete(mine);
    }
  }

  /** The first file that fails ends it. */
  async function upload(files: readonly File[]): Promise<void> {
    if (!user.hasToken) {
      await checkLogin().catch(() => undefined);
      return;
    }
    // Whoever signs in meanwhile doesn't get the rest.
    const { account } = user;
    for (const file of files) if (file.name.endsWith('.kvx') && !(await uploadCloudFile(file, account))) return;
  }

  const stop = watch(useNetwork().isOnline, isOnline => {
    if (isOnline || !uploadLoading.value) return;
    running.clear();
    messages.error(t('cloud.upload_failed'));
  });
  onScopeDispose(stop);

  return { uploadLoading, isStorageFullModalVisible, upload };
}
