/*
 * Holds the open state of the tab bar's dialogs and lets confirm questions through one at a time.
 * A question enters by ToggleConfirmModal or by ask, which wraps it in a promise; while another is
 * visible or still leaving, it waits in a queue. answerConfirm hides the question and runs the
 * chosen callback. The dialog must then call confirmLeft, which ends the leaving state and shows
 * the next question.
 */
import { defineStore } from 'pinia';
import { ref } from 'vue';

export interface ConfirmModal {
  visible: boolean;
  /** Texts, or keys of texts. */
  title: string;
  content: string;
  positiveText: string;
  negativeText: string;
  onPositiveClick: () => unknown;
  onNegativeClick: () => unknown;
  onCancelClick: () => unknown;
  closable: boolean;
}

export type ConfirmAnswer = 'positive' | 'negative' | 'cancel';

const nothing = () => {};
/**
 * A function, so that each question gets its own object: visible is later changed on the one being
 * shown.
 */
const defaults = (): ConfirmModal => ({
  visible: false,
  title: '',
  content: '',
  positiveText: '',
  negativeText: '',
  onPositiveClick: nothing,
  onNegativeClick: nothing,
  onCancelClick: nothing,
  closable: true,
});

/** Which dialogs of the tab bar are open. */
export const useModalStore = defineStore('modalStore', () => {
  const showSetting = ref(false);
  const confirmModal = ref(defaults());
  const flameFalseDetectedModal = ref(false);
  const showClearExtCacheModal = ref(false);
  /** Questions that came while another one was open. */
  const waiting: ConfirmModal[] = [];
  let isLeaving = false;

  function ToggleSetting({ status }: { status: boolean }): void {
    showSetting.value = status;
  }

  /** Shows a question, after those that are already there. */
  function ToggleConfirmModal(options: Partial<ConfirmModal>): void {
    const modal = { ...defaults(), ...options };
    // Options without visible count as a request to hide, as the default is false; no callback
    // runs then.
    if (!modal.visible) confirmModal.value.visible = false;
    else if (confirmModal.value.visible || isLeaving) waiting.push(modal);
    else confirmModal.value = modal;
  }

  function answerConfirm(answer: ConfirmAnswer): void {
    const { visible, onPositiveClick, onNegativeClick, onCancelClick } = confirmModal.value;
    // A second click on a dialog that is already closing ends here, so no callback runs twice.
    if (!visible) return;
    // Set before the callback runs: a question that the callback asks at once is queued until
    // confirmLeft, instead of replacing the texts of the closing dialog.
    isLeaving = true;
    confirmModal.value.visible = false;
    if (answer === 'positive') onPositiveClick();
    else if (answer === 'negative') onNegativeClick();
    else onCancelClick();
  }

  /** The dialog has gone from the screen. Gives whether another one follows. */
  function confirmLeft(): boolean {
    isLeaving = false;
    const next = waiting.shift();
    if (next) confirmModal.value = next;
    return next !== undefined;
  }

  // Never rejects for a refusal: closing the dialog by cancel resolves to 'cancel'.
  function ask(options: Partial<Omit<ConfirmModal, 'visible' | `on${string}`>>): Promise<ConfirmAnswer> {
    return new Promise(resolve =>
      ToggleConfirmModal({
        ...options,
        visible: true,
        onPositiveClick: () => resolve('positive'),
        onNegativeClick: () => resolve('negative'),
        onCancelClick: () => resolve('cancel'),
      }),
    );
  }

  return {
    showSetting,
    confirmModal,
    flameFalseDetectedModal,
    showClearExtCacheModal,
    ToggleSetting,
    ToggleConfirmModal,
    answerConfirm,
    confirmLeft,
    ask,
  };
});
