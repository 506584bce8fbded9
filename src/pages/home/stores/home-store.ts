/*
 * Keeps the state of the home page and turns the ways into a project into messages to the main
 * process. Dropped files and recent cards both end in openProject. A recent card passes withFile
 * first, which looks for the file: if it is gone, the loss dialog opens, and confirming it deletes
 * the entry and reads the list again.
 */
import { useLocalStorage } from '@vueuse/core';
import { throttle } from 'lodash-es';
import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import { GTM_SOURCE } from '@/platform/analytics/sources';
import { fileHelper } from '@/platform/bridge';
import { findFile } from '@/platform/files/find-file';
import { pathOfFile } from '@/platform/files/path-of-file';
import { fileToOpenFile } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { RecentProjectsManager } from '@/platform/recent-projects';
import { postMessageToMain } from '@/platform/view-messages';
import { isSilence } from '@/protocol/silent-drives';
import { COMMON_VIEW_EVENT, EMBED_PAGE_TAB_KEY, FileType } from '@/protocol/view-events';
import { t } from '@/texts';
import { handOverFile } from '../hand-over-file';
import { toRecentItems, type RecentItem } from '../recent/recent-item';

const PROJECT_FILE = '.kvx';
/**
 * Milliseconds. Of clicks at 0 and 200 the first alone sends a message, since newProject has no
 * trailing call; a click at 600 sends another.
 */
const DOUBLE_CLICK = 500;

/** What the home page shows, and its ways into a project. The tab bar opens it. */
export const useHomeStore = defineStore('homeStore', () => {
  const activeMenu = ref('home');
  const recentlyList = ref<RecentItem[]>([]);
  /** False until the list has been read once. */
  const isRecentRead = ref(false);
  const hasRecentFailed = ref(false);
  const fileLossModalVisible = ref(false);
  const lossFileID = ref('');
  // Empty when no dialog is open for an entry, or when the entry has left the list.
  const lostPath = computed(() => recentlyList.value.find(({ id }) => id === lossFileID.value)?.path ?? '');
  const contentWidth = ref(0);
  const lang = ref('');
  const leftSiderCollapsed = useLocalStorage('homeSiderCollapsed', false);

  function setContentWidth(width: number): void {
    contentWidth.value = width;
  }

  function toggleCollapsed(): void {
    leftSiderCollapsed.value = !leftSiderCollapsed.value;
  }

  // ---- projects

  /** A double click means one project. */
  const newProject = throttle(
    (options: { source: string }) => postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, options),
    DOUBLE_CLICK,
    { trailing: false },
  );

  // A string is taken as the path. A File is asked for its path first; if none comes of it,
  // handOverFile supplies one, and the type becomes LOCAL_URL whatever the caller passed.
  async function openProject(
    file: string | File,
    source: string = GTM_SOURCE.HOME_RECENT,
    type: FileType = FileType.LOCAL,
  ): Promise<void> {
    const known = file instanceof File ? await pathOfFile(file) : undefined;
    let project = fileToOpenFile(known ?? file);
    if (!project.path && file instanceof File) {
      const path = await handOverFile(file);
      project = { ...project, path, file: path };
      type = FileType.LOCAL_URL;
    }
    const serializedUrl = JSON.stringify(project);
    await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, { serializedUrl, source, type });
  }

  async function dragAndDropProject(files: File[]): Promise<void> {
    for (const file of files) {
      // 'part.kvx' is opened, 'part.png' is passed over without a message.
      if (!file.name.endsWith(PROJECT_FILE)) continue;
      // Caught per file, so one that fails doesn't keep the following ones from opening.
      try {
        await openProject(file, GTM_SOURCE.DRAG);
      } catch (error) {
        logger.error('===> openProject error', error);
      }
    }
  }

  async function openEmbedTab({ url, origin, title }: { url: string; origin?: string; title?: string }): Promise<void> {
    // A missing or empty origin or title is left out: url 'a' with title 'b' gives 'u=a&t=b'.
    const query = new URLSearchParams({ u: url, ...(origin && { o: origin }), ...(title && { t: title }) }).toString();
    await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddEmbedTab, { query, pageKey: EMBED_PAGE_TAB_KEY, title });
  }

  // ---- recent projects

  async function updateRecentProject(): Promise<void> {
    try {
      recentlyList.value = toRecentItems(await RecentProjectsManager.getInstance().getAllRecentProject());
      hasRecentFailed.value = false;
    } catch (error) {
      logger.error('=> recent projects', error);
      // A list from an earlier reading stays in place, so a failure counts only when there is
      // nothing to show.
      hasRecentFailed.value = recentlyList.value.length === 0;
    }
    // Set after a failure too, so that the first reading counts as done either way.
    isRecentRead.value = true;
  }

  async function deleteProject(id: string): Promise<void> {
    await RecentProjectsManager.getInstance().deleteProject(id);
    await updateRecentProject();
  }

  /** Cards whose drive hasn't answered yet: another click on them changes nothing. */
  const awaited = new Set<string>();

  // The id stays in awaited until use has finished as well, so a second click is ignored during
  // the search and during the opening.
  async function withFile({ id, name, path }: RecentItem, use: () => unknown): Promise<void> {
    if (awaited.has(id)) return;
    awaited.add(id);
    try {
      if (await findFile(path)) await use();
      else showLossFileModal(id);
    } catch (error) {
      // Silence doesn't prove that the file is gone, so it brings a message and not the loss
      // dialog, where confirming would delete the entry. Other errors go on to the caller.
      if (!isSilence(error)) throw error;
      const text = () => `${t('editor.project.file_not_opened', { name })} ${t('drive.no_answer')}`;
      useMessageStore().pushMessage({ type: 'error', contentNode: text });
    } finally {
      // Runs after errors too; otherwise the card would ignore clicks from then on.
      awaited.delete(id);
    }
  }

  const openRecentProject = (item: RecentItem) => withFile(item, () => openProject(item.path));
  const revealProjectInFinder = (item: RecentItem) =>
    withFile(item, () => fileHelper.openPath(item.path).catch(logger.warn));

  function showLossFileModal(id: string): void {
    lossFileID.value = id;
    fileLossModalVisible.value = true;
  }

  async function confirmFileLoss(): Promise<void> {
    const id = lossFileID.value;
    fileLossModalVisible.value = false;
    // Emptied before the deletion is awaited, so a second confirmation finds no id and deletes
    // nothing.
    lossFileID.value = '';
    if (id) await deleteProject(id);
  }

  return {
    activeMenu,
    recentlyList,
    isRecentRead,
    hasRecentFailed,
    fileLossModalVisible,
    lossFileID,
    lostPath,
    contentWidth,
    lang,
    leftSiderCollapsed,
    setContentWidth,
    toggleCollapsed,
    newProject,
    openProject,
    dragAndDropProject,
    openEmbedTab,
    updateRecentProject,
    deleteProject,
    openRecentProject,
    revealProjectInFinder,
    showLossFileModal,
    confirmFileLoss,
  };
});
