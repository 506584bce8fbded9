import { watch } from 'vue';
import { useMessageStore } from '@/platform/message-store';
import { copyFailure } from '@/recovery/copy-health';
import { whyNotSaved } from './document/why-not-saved';

const KEY = 'copyFailed';

/** One message stays as long as a crash would take away what the user does. */
export function tellCopyFailures(): void {
  watch(copyFailure, error => {
    const messages = useMessageStore();
    if (error === undefined) messages.destroyMessage({ key: KEY, immediateClose: true });
    else
      messages.pushMessage({
        key: KEY,
        type: 'error',
        contentI18nKey: 'editor.project.copy_failed',
        contentI18nArgs: { reason: whyNotSaved(error) ?? '' },
        options: { duration: 0 },
      });
  });
}
