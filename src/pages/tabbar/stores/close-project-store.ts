/*
 * Queues the questions about closing projects and turns each into a promise of the user's choice.
 * `ask` waits for the question before, runs `prepare` and shows the modal; `answer` hides it and
 * calls the callback that resolves the promise.
 */
import { defineStore } from 'pinia';
import { ref } from 'vue';
import { SaveProjectType } from '@/protocol/view-events';
import type { SaveChoice } from '../tabs/tab-closer';

type Answer = 'confirmClose' | 'confirmSaveNo' | 'confirmSaveLocal' | 'confirmSaveCloud';

/** The question what becomes of changes when a project is closed. One is asked at a time. */
export const useCloseProjectStore = defineStore('closeProjectStore', () => {
  const showCloseProjectModal = ref(false);
  const confirmModal: Partial<Record<Answer, () => void>> = {};
  let last: Promise<unknown> = Promise.resolve();

  function toggleCloseProjectModal(visible: boolean): void {
    showCloseProjectModal.value = visible;
  }

  function setProjectEventCallback(callbacks: typeof confirmModal): void {
    // Merges into the same object, so callbacks that aren't given keep their former value.
    Object.assign(confirmModal, callbacks);
  }

  const show = () =>
    new Promise<SaveChoice>(resolve => {
      setProjectEventCallback({
        confirmClose: () => resolve(SaveProjectType.CANCEL),
        confirmSaveNo: () => resolve(SaveProjectType.NO),
        confirmSaveLocal: () => resolve(SaveProjectType.LOCAL),
        confirmSaveCloud: () => resolve(SaveProjectType.CLOUD),
      });
      toggleCloseProjectModal(true);
    });

  /** `prepare` runs when it's this question's turn. */
  function ask(prepare: () => unknown): Promise<SaveChoice> {
    const asked = last.then(prepare).then(show);
    // The queue goes on from a copy that can't reject. If `prepare` throws, its caller gets the
    // error and the next question still has its turn.
    last = asked.catch(() => {});
    return asked;
  }

  function answer(name: Answer): void {
    // A second press on a modal already hidden does nothing.
    if (!showCloseProjectModal.value) return;
    console.log('=> closeProjectModal', name);
    // Hidden first, so that a callback which shows the modal again isn't undone.
    toggleCloseProjectModal(false);
    confirmModal[name]?.();
  }

  return { showCloseProjectModal, toggleCloseProjectModal, setProjectEventCallback, ask, answer };
});
