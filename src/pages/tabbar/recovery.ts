import { until } from '@vueuse/core';
import { gtmProjectCrash, gtmProjectRecover, gtmSoftwareStart } from '@/platform/analytics/application-events';
import { GTM_SOURCE } from '@/platform/analytics/sources';
import { basename } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { FileType, MAIN_PROCESS_EVENT, PROJECT_TAB_KEY } from '@/protocol/view-events';
import { getBridge } from '@/platform/get-bridge';
import { postMessageToMain } from '@/platform/view-messages';
import { CacheProjectManager } from '@/recovery/copy-folders';
import { jobRuns } from './messages/job-runs';
import { useTabsStore } from './tabs/tabs-store';
import { useModalStore } from './stores/modal-store';

const computer = async () => {
  const { cpu, arch } = (await getBridge()?.getOsInfo()) ?? {};
  return { cpu, arch };
};

/** Offers the projects that the last run left behind. True when the user takes them back at once. */
export async function restoreProjects(): Promise<boolean> {
  const paths = await findLostProjects();
  // The answer waits for the graphics processor, which may take seconds; the user doesn't.
  computer()
    .then(about => gtmSoftwareStart({ type: paths.length > 0 ? 'abnormal' : 'normal', ...about }))
    .catch((error: unknown) => logger.warn('=> recovery', error));
  if (paths.length === 0) return false;
  if (!jobRuns()) return offer(paths);
  // This page begins anew beside a machine that works, and the question would cover its brakes.
  until(jobRuns)
    .toBe(false)
    .then(() => offer(paths))
    .catch((error: unknown) => logger.error('=> recovery', error));
  return false;
}

/**
 * Those whose projects aren't open, crashed ones included: these have such folders, too. Only the host knows that; the strip
 * may just begin anew.
 */
async function withoutOpen(paths: readonly string[]): Promise<string[]> {
  const open = (await postMessageToMain(MAIN_PROCESS_EVENT.GetOpenProjects)) ?? [];
  return paths.filter(path => !open.includes(basename(path)));
}

/** The folders of projects with unsaved work that the last run left behind. What else it left goes without a word. */
async function findLostProjects(): Promise<string[]> {
  const paths = await CacheProjectManager.fetchProjectCachePaths()
    .then(withoutOpen)
    .catch((error: unknown) => logger.error('=> recovery', error));
  if (!paths?.length) return [];
  // Only now: nobody needs it at an ordinary start.
  const { readCopyState } = await import('@/recovery/unsaved-mark');
  const lost: string[] = [];
  for (const path of paths) {
    const state = await readCopyState(basename(path)).catch(() => 'unsaved');
    if (state === 'unsaved') lost.push(path);
    else await discard(path);
  }
  return lost;
}

async function offer(paths: string[]): Promise<boolean> {
  const choice = await useModalStore().ask({
    title: 'common.project.project_restore',
    content: 'component.modal.project_cache_content',
    positiveText: 'component.button.cache_yes',
    negativeText: 'component.button.cache_no',
    closable: false,
  });
  const isWanted = choice === 'positive';
  gtmProjectRecover({ type: isWanted ? 'confirm' : 'cancel', projectCounts: paths.length });
  // Only what the question was about, and what nobody has opened meanwhile.
  for (const path of await withoutOpen(paths)) await (isWanted ? reopen(path) : discard(path));
  return isWanted;
}

async function discard(path: string): Promise<void> {
  try {
    const id = basename(path);
    await CacheProjectManager.clearCacheDir(id);
    const { useProjectStorage } = await import('@/recovery/project-storage');
    await useProjectStorage().handleDeleteProjectAllData(id);
  } catch (error) {
    logger.error('=> recovery', path, error);
  }
}

async function reopen(path: string): Promise<void> {
  const id = basename(path);
  try {
    const { useProjectStorage } = await import('@/recovery/project-storage');
    // The tab shows it until the project's page has read the rest.
    const stored = await useProjectStorage().handleGetProjectData(id);
    const serializedUrl = JSON.stringify({ path, name: stored?.name, file: path });
    await useTabsStore().PrepareAddNewTab({ serializedUrl, source: GTM_SOURCE.CACHE, type: FileType.CACHE, id });
  } catch (error) {
    logger.error('=> recovery', path, error);
  }
}

/** The page of a project has ended by itself; the host shows the crash page in its place. */
export async function noteCrash({ id }: { id: string }): Promise<void> {
  const tabsStore = useTabsStore();
  const { extId, status } = tabsStore.GetTabInfo(id) ?? {};
  // The host says it again to a tab bar that begins anew.
  if (status === 'noResponse') return;
  tabsStore.UpdateTabInfo({ id, status: 'noResponse', isChanged: false });
  const projectNum = tabsStore.tabsData.filter(({ key }) => key === PROJECT_TAB_KEY).length;
  gtmProjectCrash({ ...(await computer()), extId, fullProject: tabsStore.fullProject ? 'yes' : 'no', projectNum });
}
