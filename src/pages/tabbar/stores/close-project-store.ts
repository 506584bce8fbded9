import { defineStore } from 'pinia';
import { ref } from 'vue';
import { SaveProjectType } from '@/protocol/view-events';
import type { SaveChoice } from '../tabs/tab-closer';

const nothing = () => {};

export interface CloseProjectAnswers {
  confirmClose: () => unknown;
  confirmSaveNo: () => unknown;
  confirmSaveLocal: () => unknown;
  confirmSaveCloud: () => unknown;
}

/** The question what becomes of changes when a project is closed. One is asked at a time. */
export const useCloseProjectStore = defineStore('closeProjectStore', () => {
  const showCloseProjectModal = ref(false);
  const confirmModal = ref<CloseProjectAnswers>({
    confirmClose: nothing,
    confirmSaveNo: nothing,
    confirmSaveLocal: nothing,
    confirmSaveCloud: nothing,
  });
  let last: Promise<unknown> = Promise.resolve();

  function toggleCloseProjectModal(visible: boolean): void {
    showCloseProjectModal.value = visible;
  }

  function setProjectEventCallback(answers: Partial<CloseProjectAnswers>): void {
    confirmModal.value = { ...confirmModal.value, ...answers };
  }

  const showNow = () =>
    new Promise<SaveChoice>(resolve => {
      const answer = (name: string, choice: SaveChoice) => () => {
        console.log('=> closeProjectModal', name);
        resolve(choice);
      };
      setProjectEventCallback({
        confirmClose: answer('confirmClose', SaveProjectType.CANCEL),
        confirmSaveNo: answer('confirmSaveNo', SaveProjectType.NO),
        confirmSaveLocal: answer('confirmSaveLocal', SaveProjectType.LOCAL),
        confirmSaveCloud: answer('confirmSaveCloud', SaveProjectType.CLOUD),
      });
      toggleCloseProjectModal(true);
    });

  /** `prepare` runs when it's this question's turn. */
  function ask(prepare: () => unknown): Promise<SaveChoice> {
    const answer = last.then(async () => {
      await prepare();
      return showNow();
    });
    last = answer.catch(nothing);
    return answer;
  }

  return {
    showCloseProjectModal,
    confirmModal,
    toggleCloseProjectModal,
    setProjectEventCallback,
    ask,
  };
});
