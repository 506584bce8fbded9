/*
 * Turns a request in the mock-up store into a warning dialog, whose two buttons settle the promise
 * that came with the request. Answering replaces the options object, which runs the watcher again
 * and so closes the dialog.
 */
import { watch } from 'vue';
import { t } from '@/texts';
import { useKvxDialog } from '@/ui';
import { useMockupStore } from '../mockup-store';

/** Asks whether the canvas gets the size that the design has on its product, when the store wants to know. */
export function useScaleQuestion(): void {
  const store = useMockupStore();
  const dialogs = useKvxDialog();
  let question: { destroy?(): void } | undefined;
  watch(
    () => store.mockupApplyScaleDialogOptions,
    ({ visible, promiseHandler }) => {
      question?.destroy?.();
      question = undefined;
      if (!visible) return;
      const answer = (applies: boolean) => () => {
        promiseHandler?.resolve(applies);
        store.mockupApplyScaleDialogOptions = { visible: false, promiseHandler: null };
      };
      // The other ways of closing are switched off, because only the buttons resolve the promise.
      question = dialogs.warning({
        title: t('common.dialog.tips'),
        content: t('editor.v1_0.scaled_objects_mockup'),
        positiveText: t('editor.v1_0.autoscale'),
        negativeText: t('editor.v1_0.cancel_3'),
        closable: false,
        closeOnEsc: false,
        maskClosable: false,
        onPositiveClick: answer(true),
        onNegativeClick: answer(false),
      });
    },
  );
}
