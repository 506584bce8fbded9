import { useNetwork } from '@/platform/use-network';
import { FileType } from '@/protocol/view-events';
import { t } from '@/texts';
import { useCloseProjectStore } from '../stores/close-project-store';
import { useModalStore } from '../stores/modal-store';
import type { ClosingPorts } from './tab-closer';

interface Tabs {
  isFirmwareWritten(): boolean;
  /** The user sees what the question is about. */
  bringToFront(id: string): Promise<void>;
}

/** What the user is told and asked while tabs are closed. */
export function useClosingQuestions({
  isFirmwareWritten,
  bringToFront,
}: Tabs): Pick<ClosingPorts, 'tellJobRuns' | 'askToForce' | 'askToSave'> {
  const modals = useModalStore();
  const closeProject = useCloseProjectStore();
  const { isOnline } = useNetwork();

  return {
    async tellJobRuns() {
      await modals.ask({
        title: 'common.dialog.tips',
        content: isFirmwareWritten() ? 'window.firmware_is_written' : 'common.dialog.processing_do_not_close',
        positiveText: 'common.dialog.confirm_title',
      });
    },

    async askToForce({ name }) {
      const answer = await modals.ask({
        title: 'common.menu.close_project',
        content: t('window.project_is_silent', { name }),
        positiveText: 'common.menu.close',
        negativeText: 'component.button.cancel',
      });
      return answer === 'positive';
    },

    async askToSave({ id, type }) {
      if (type !== FileType.CLOUD || isOnline.value) return closeProject.ask(() => bringToFront(id));
      await bringToFront(id);
      const answer = await modals.ask({
        title: 'common.menu.close_project',
        content: 'editor.v1_0.network_connection_unavailable',
        positiveText: 'editor.v1_0.save_locally',
        negativeText: 'editor.v1_0.do_not_save',
      });
      return ({ positive: 'local', negative: 'no', cancel: 'cancel' } as const)[answer];
    },
  };
}
