import { ref, shallowRef } from 'vue';
import { checkUpdate } from '@/platform/check-update';
import { logger } from '@/platform/logger';
import { MockDataKeys } from '@/platform/versions';

export interface FirmwareInfo {
  /** Empty when the service has none. */
  version: string;
  description: string;
  url: string;
  md5: string;
}

const noInfo = (): FirmwareInfo => ({ version: '', description: '', url: '', md5: '' });

/** The newest firmware that the service has for a board, whatever the board runs. */
export function useFirmwareInfo(contentId: string) {
  const loading = ref(false);
  const info = shallowRef(noInfo());
  let wanted = '';

  async function updateContentId(id: string): Promise<void> {
    wanted = id;
    loading.value = true;
    info.value = noInfo();
    const found = await checkUpdate('0.0.0', id, { delay: 0, mockKey: MockDataKeys.FirmwareVer }).catch(
      (error: unknown) => logger.error('=> firmware', id, error),
    );
    // Another board may have been chosen while this one was looked up.
    if (wanted !== id) return;
    loading.value = false;
    const [content] = found?.contents ?? [];
    if (!found || !content) return;
    const { en, zh } = found.changeLog ?? {};
    info.value = { version: found.latestVersion, description: en || zh || '', url: content.url, md5: content.md5 };
  }

  void updateContentId(contentId);
  return { loading, info, updateContentId };
}
