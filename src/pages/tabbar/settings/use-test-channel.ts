/*
 * Holds the typed key and compares it with the one in the loaded configuration. A match stores the
 * key and a device id in localStorage, a mismatch removes both. `load` has to succeed before
 * `type` has any effect on the storage.
 */
import { debounce } from 'lodash-es';
import { ref } from 'vue';
import { logger } from '@/platform/logger';
import { getPkgConfig } from '@/platform/services/application-config';
import { getProductionCommonApi } from '@/platform/services/environment';
import { MockDataKeys } from '@/platform/versions';

const KEY = 'uatPwd';

/** Whoever knows the key that the service holds gets versions that are still being tested. */
export function useTestChannel() {
  const typed = ref(localStorage.getItem(KEY) ?? '');
  let channel: Awaited<ReturnType<typeof getPkgConfig>>;

  const leave = () => {
    localStorage.removeItem(KEY);
    localStorage.removeItem(MockDataKeys.DeviceId);
  };

  async function load(): Promise<void> {
    if (!getProductionCommonApi()) return;
    try {
      channel = await getPkgConfig();
      // A stored key that no longer matches is withdrawn at loading. A failed request throws
      // instead and leaves the storage alone.
      if (!channel || (typed.value !== '' && typed.value !== channel.uatKey)) leave();
    } catch (error) {
      logger.error('=> test channel', error);
    }
  }

  // Only the last key within 300 ms is compared, so half-typed ones don't remove the entries.
  const join = debounce((key: string) => {
    if (!channel) return;
    if (!channel.uatKey || key !== channel.uatKey) return leave();
    localStorage.setItem(MockDataKeys.DeviceId, channel.previewTarget ?? '');
    localStorage.setItem(KEY, key);
  }, 300);

  return {
    key: typed,
    load,
    type(key: string): void {
      typed.value = key;
      join(key);
    },
  };
}
