import { watch } from 'vue';
import { t } from '@/texts';
import { useKvxDialog, type ModalOptions, type ModalRecord } from '@/ui';

/** Shows a warning while it is wanted. Only its buttons close it. */
export function useWarning(isWanted: () => boolean, describe: () => ModalOptions): void {
  const dialogs = useKvxDialog();
  let shown: ModalRecord | undefined;
  watch(isWanted, wanted => {
    shown?.destroy();
    const title = t('common.dialog.tips');
    const mustAnswer = { closable: false, closeOnEsc: false, maskClosable: false, autoFocus: false };
    shown = wanted ? dialogs.warning({ title, ...mustAnswer, ...describe() }) : undefined;
  });
}
