import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import {
  fetchCloudFileInfo,
  getCloudPersonalSpaceDetails,
  getCloudProjectList,
  getOldCloudIds,
} from '@/cloud/cloud-projects';
import { gtmGetFileList } from '@/platform/analytics/application-events';
import { appDataPath, fs } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import type { Account } from '@/recovery/project-source';
import { useUserStore } from '../stores/user-store';
import { toOldFile, toProject, type SpaceEntry } from './space-entry';

const PAGE_SIZE = 20;
const OLD_FILES = 10;

/** The list of the user's projects online, and how much room there is. */
export const useMySpaceStore = defineStore('mySpaceStore', () => {
  const finalFileData = shallowRef<SpaceEntry[]>([]);
  const fileSizeOptions = ref({ totalSize: 0, usedSize: 0 });
  const isLoading = ref(false);
  /** One file at a time is saved to the computer. */
  const isDownloading = ref(false);
  /** False until the list has come once. */
  const isRead = ref(false);
  const hasMore = ref(false);
  let page = 1;
  /** Grows with each start from the beginning, and with each sign-out: pages of before don't count any more. */
  let round = 0;
  let running: Promise<void> | undefined;
  /** A refresh that waits for the running one. */
  let nextRefresh: Promise<void> | undefined;
  let deviceNames = new Map<string, string>();

  async function readDevices(): Promise<void> {
    try {
      const { list = [] } = (await fs.readJSON(`${appDataPath}/exts/ext.json`)) as {
        list?: { extId: string; name: string }[];
      };
      deviceNames = new Map(list.map(({ extId, name }) => [extId, name]));
    } catch (error) {
      logger.warn('=> my space: machines', error);
    }
  }

  async function fetchCloudFileCapacity(ofRound: number, account: Account): Promise<void> {
    try {
      const room = await getCloudPersonalSpaceDetails(account);
      if (ofRound === round) fileSizeOptions.value = room;
    } catch (error) {
      logger.warn('=> my space: room', error);
    }
  }

  /** Files of the older service come after the last project, and don't hold the projects up. */
  async function addOldFiles(ofRound: number, account: Account): Promise<void> {
    try {
      const [answer, moved] = await Promise.all([
        fetchCloudFileInfo({ current: 1, pageSize: OLD_FILES }, account),
        getOldCloudIds(account),
      ]);
      const gone = new Set((moved ?? []).map(String));
      const files = ((answer.data?.list ?? []) as Record<string, any>[]).filter(({ id }) => !gone.has(String(id)));
      if (ofRound === round) finalFileData.value = [...finalFileData.value, ...files.map(toOldFile)];
    } catch (error) {
      logger.warn('=> my space: older files', error);
    }
  }

  async function fetchPage(isReset: boolean): Promise<void> {
    if (isReset) round++;
    const ofRound = round;
    const current = isReset ? 1 : page;
    const { account } = useUserStore();
    isLoading.value = true;
    try {
      void fetchCloudFileCapacity(ofRound, account);
      if (!deviceNames.size) await readDevices();
      const { list = [], totalCount = 0 } = await getCloudProjectList({ current, pageSize: PAGE_SIZE }, account);
      if (ofRound !== round) return;
      const projects = list.map(row => toProject(row, deviceNames));
      const known = isReset ? [] : finalFileData.value;
      const keys = new Set(known.map(({ key }) => key));
      // A project that was saved meanwhile has moved the others on by one.
      finalFileData.value = [...known, ...projects.filter(({ key }) => !keys.has(key))];
      isRead.value = true;
      hasMore.value = current * PAGE_SIZE < totalCount;
      if (hasMore.value) page = current + 1;
      else void addOldFiles(ofRound, account);
      gtmGetFileList({ total: totalCount, memoryUse: fileSizeOptions.value.usedSize });
    } finally {
      if (ofRound === round) isLoading.value = false;
    }
  }

  const start = (isReset: boolean) =>
    (running = fetchPage(isReset).finally(() => {
      running = undefined;
    }));

  /** Begins again. Several wishes while a page is on its way become one. */
  function triggerRefresh(): Promise<void> {
    if (!running) return start(true);
    nextRefresh ??= running
      .catch(() => undefined)
      .then(() => {
        nextRefresh = undefined;
        return start(true);
      });
    return nextRefresh;
  }

  /** The next page, or all from the beginning. */
  async function getCloudFileInfo(isReset = false): Promise<void> {
    if (!running && (isReset || hasMore.value)) await start(isReset);
  }

  return {
    finalFileData,
    fileSizeOptions,
    isLoading,
    isDownloading,
    isRead,
    hasMore,
    triggerRefresh,
    getCloudFileInfo,
    rename(key: string, name: string): void {
      finalFileData.value = finalFileData.value.map(entry => (entry.key === key ? { ...entry, name } : entry));
    },
    /** Nobody is signed in any more. */
    reset(): void {
      round++;
      finalFileData.value = [];
      isRead.value = isLoading.value = hasMore.value = false;
    },
  };
});
