import { shallowRef } from 'vue';
import { logger } from '@/platform/logger';
import { checkExtUpdate } from '@/devices/check-ext-update';
import { useExtStore } from '../../schemes/ext-store';

/** What the asking project does next: tries the machine again, or gives it up. */
export const PLUG_IN_ANSWERS = { go: 0, retry: 1, cancel: 2 } as const;
type PlugInAnswer = (typeof PLUG_IN_ANSWERS)[keyof typeof PLUG_IN_ANSWERS];

const settle = shallowRef<(answer: PlugInAnswer) => void>();

/** The user answers whoever asked last; the others have their end with it. */
export function answerPlugIn(answer: PlugInAnswer): void {
  logger.info('ext download', answer);
  void useExtStore().updateVisible(false);
  settle.value?.(answer);
  settle.value = undefined;
}

/** A project lacks the package of a machine: fetches all that are missing, and asks the user how to go on. */
export function downloadMissingPlugIns(): Promise<PlugInAnswer> {
  const ext = useExtStore();
  settle.value?.(PLUG_IN_ANSWERS.cancel);
  const answer = new Promise<PlugInAnswer>(resolve => (settle.value = resolve));
  void ext.updateVisible(true);
  ext.updateStatus('upgrading');
  void checkExtUpdate({ shouldCheckUpdate: false, isAutoUpdateExt: true })
    .catch(() => 0)
    .then(installed => {
      if (installed > 0) return ext.updateStatus('success');
      // Also for a user who has closed the prompt meanwhile.
      void ext.updateVisible(true);
      ext.updateStatus('failed');
    });
  return answer;
}
