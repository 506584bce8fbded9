/*
 * Runs update checks so that a failure becomes a log entry and a warning, and words versions and
 * change logs. Call it in the setup of a component below naive-ui's message provider, which
 * `useMessage` needs.
 */
import { useMessage } from 'naive-ui';
import { logger } from '@/platform/logger';
import { t } from '@/texts';
import { useSettingsStore } from '../stores/settings-store';

/** What the panel says of anything that can be updated. */
export function useUpdateQuestions() {
  const store = useSettingsStore();
  const messages = useMessage();

  /** Whether the question was answered. */
  async function ask(check: () => Promise<unknown>): Promise<boolean> {
    try {
      await check();
      return true;
    } catch (error) {
      logger.error('=> check for updates', error);
      messages.warning(t('setting.check_update_fail'));
      return false;
    }
  }

  return {
    ask,
    // Only the part before the hyphen counts: 'de-AT' looks up 'de', then 'en', then falls back to
    // 'empty'.
    describe: (changeLog: Record<string, string> | undefined) =>
      changeLog?.[store.langVal.split('-')[0]] ?? changeLog?.en ?? 'empty',
    version: (isLatest: boolean, current: string) =>
      t(isLatest ? 'setting.not_update' : 'setting.current_version', { version: current }),
  };
}
