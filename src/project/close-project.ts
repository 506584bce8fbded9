import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { PROJECT_STATUS } from '@/project/editor-constants';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useProjectStorage } from '@/recovery/project-storage';
import { readCopyState } from '@/recovery/unsaved-mark';
import { isProjectChanged, isProjectOpen } from './document/live-document';
import { forgetDocument } from './document/opened-document';
import { saveProject } from './document/save';
import { saveEnds, waitsForDisk } from './document/saving';
import { keepWork } from './keep-work';
import { neighbours } from './neighbours';
import { flushProjectStatus } from './project-status';
import { ask, showQuestion, type Answer } from './question';
import { useCacheStore } from './stores/cache-store';
import { useProjectState } from './stores/project-state';
import type { ConfirmComp } from './stores/project/state';

// What is decided before a project's tab closes, and what becomes of its recovery copy.

const CONFIRM = { title: 'component.modal.confirm_title', content: 'component.modal.confirm_save' } as const;

export async function projectSaveConfirm(): Promise<Answer | false> {
  return isProjectChanged() && ask(CONFIRM);
}

/** Nothing of the project is needed any more. */
export async function discardRecovery(): Promise<void> {
  await useCloudStorageActionStore().stop();
  await useProjectStorage().handleDeleteProjectAllData();
  await useCacheStore().clearProjectCache();
}

/** There is nothing to save; but a project that has not come back yet after a crash keeps its copy. */
export async function closeUnchanged(): Promise<void> {
  await Promise.all([neighbours.cloud.sendLastCover?.(), neighbours.aiImages.callOffTasks?.()]);
  if (isProjectOpen() || (await readCopyState(useProjectState().projectID)) !== 'unsaved') await discardRecovery();
}

export async function closeWinSaveConfirmClose(closeTab?: boolean): Promise<void> {
  showQuestion({ show: false, ...CONFIRM });
  if (closeTab !== true) return;
  await neighbours.aiImages.callOffTasks?.();
  forgetDocument();
  await useCacheStore().clearProjectCache();
  flushProjectStatus();
  await postMessageToMain(COMMON_VIEW_EVENT.CloseTab, { id: useProjectState().projectID });
}

/** A disk that keeps a save for so long keeps nobody from closing the project. */
const PATIENCE = 4000;

/** While a disk keeps the save waiting, asks whether to close without it. `leaves` settles when the user wants that. */
function offerToLeave() {
  const state = useProjectState();
  let question: ConfirmComp | undefined;
  let timer: ReturnType<typeof setInterval> | undefined;
  const end = () => {
    clearInterval(timer);
    // Another question may have come in its place.
    if (question && state.confirmComp === question) showQuestion({ show: false });
  };
  const leaves = new Promise<'leaves'>(resolve => {
    const leave = () => {
      end();
      resolve('leaves');
    };
    const askWhenLate = () => {
      if (waitsForDisk() < PATIENCE || state.confirmComp.show) return;
      question = {
        show: true,
        title: 'common.menu.close_project',
        content: 'drive.close_anyway',
        contentValues: { name: state.path },
        positiveText: 'common.menu.close',
        negativeText: 'component.button.cancel',
        confirm: { yes: leave, no: end, cancel: end },
      };
      showQuestion(question);
    };
    timer = setInterval(askWhenLate, 500);
  });
  return { leaves, end };
}

/** True when the file has everything. */
async function saveAll(): Promise<boolean> {
  // A large project may still be on its way to the disk.
  if (useProjectState().status === PROJECT_STATUS.SAVING) await saveEnds();
  if (!(await saveProject())) return false;
  // Edits that were made while the file was written.
  return !isProjectChanged() || Boolean(await saveProject());
}

async function isKept(): Promise<boolean> {
  try {
    await keepWork();
    return true;
  } catch (error) {
    logger.error('=> keep work before closing', error);
    return false;
  }
}

export async function closeWinSaveConfirmYes(): Promise<void> {
  const { leaves, end } = offerToLeave();
  try {
    const outcome = await Promise.race([saveAll(), leaves]);
    if (outcome === 'leaves') {
      // Where the copy fails as well, the project stays open; the user knows that from its own message.
      if (!(await isKept())) return;
      await postMessageToMain(COMMON_VIEW_EVENT.CloseTab, { id: useProjectState().projectID });
    } else if (outcome) {
      await discardRecovery();
      await closeWinSaveConfirmClose(true);
    }
  } catch (error) {
    logger.error('=> save before closing', error);
    throw new Error('sure open file error.', { cause: error });
  } finally {
    end();
  }
}

export async function closeWinSaveConfirmNo(): Promise<void> {
  await discardRecovery();
  await closeWinSaveConfirmClose(true);
}
