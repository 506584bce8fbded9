/*
 * Keeps the list of installed machine models and the state of their update. getExtList fills the
 * list from ext.json and the folders beside it; until it has run, the list is empty. The status is
 * only stored here, while a change of visibility is also passed on to the common view.
 */
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { delay } from '@/platform/async';
import { appDataPath, fs, makeFilePath } from '@/platform/bridge';
import { commonViewManager, CommonViewScenes } from '@/platform/common-view-manager';
import { logger } from '@/platform/logger';
import type { DeviceModel } from '@/protocol/device-models';

export type InstalledModel = DeviceModel & { cover: string };

const SHOWN_AFTER = 200;

/** The machine models whose packages are installed. */
export const useExtStore = defineStore('extStore', () => {
  const extList = shallowRef<InstalledModel[]>([]);
  const status = ref<'not_started' | 'upgrading' | 'success' | 'failed'>('not_started');
  const visible = ref(false);

  async function getExtList(): Promise<void> {
    try {
      const { list = [] } = (await fs.readJSON(`${appDataPath}/exts/ext.json`)) as { list?: DeviceModel[] };
      // A model counts as installed only when a folder or file named by its extId lies in exts; an
      // entry in ext.json alone isn't enough.
      const installed = new Set(fs.readdirSync(`${appDataPath}/exts`));
      extList.value = list
        .filter(({ extId }) => installed.has(extId))
        .map(model => ({
          ...model,
          cover: makeFilePath(`${appDataPath}/exts/${model.extId}/assets/cover.png`),
        }));
    } catch (error) {
      // The list from an earlier successful read stays in place.
      logger.error('=> getExtList', error);
    }
  }

  async function updateVisible(isShown: boolean): Promise<void> {
    visible.value = isShown;
    // In milliseconds. The flag changes at once and the view follows, so the two differ for that
    // long.
    await delay(SHOWN_AFTER);
    commonViewManager.toggleCommonViewByScene({ key: CommonViewScenes.ExtUpdate, visible: isShown });
  }

  return {
    extList,
    status,
    visible,
    getExtList,
    updateVisible,
    updateStatus: (next: typeof status.value) => void (status.value = next),
  };
});
