/*
 * Returns a function that lists the entries for the batch fill models, to be called anew on each
 * recomputation of a panel. It yields nothing, a version with a check button, or the newer version
 * with its change log and a download button.
 */
import { ref } from 'vue';
import { t } from '@/texts';
import type { KvxFormEntry } from '@/ui';
import { updateSide } from '../stores/update-side';
import { button, heading, line, rowOf } from './setting-panel';
import { useUpdateQuestions } from './update-questions';

/** The version of the models for batch fill, and whether there are newer ones. Nothing for whom they don't concern. */
export function useModelEntries(): () => KvxFormEntry[] {
  const { ask, describe, version } = useUpdateQuestions();
  // Kept outside the returned function, since a ref made inside would fall back to false on every
  // call.
  const hasChecked = ref(false);

  return () => {
    const { models } = updateSide;
    if (!models?.show) return [];
    const title = heading('update_models', t('v2_1.update_algorithm_package'));
    const isBusy = { loading: models.checkingUpdate, disabled: models.checkingUpdate };
    // The first argument is true only after a completed check that found nothing newer, so an
    // unchecked version is not passed off as the latest.
    const current = version(hasChecked.value && !models.shouldUpdate, models.version);
    if (!models.shouldUpdate) {
      const check = async () => {
        // A falsy answer leaves the flag as it was.
        if (await ask(() => models.check())) hasChecked.value = true;
      };
      return [
        title,
        rowOf('modelsVersion', current, [button('modelsCheckButton', t('setting.check_update'), check, isBusy)]),
      ];
    }
    return [
      title,
      line('modelsVersion', current, { hidden: !models.version }),
      line('modelsLatest', t('setting.need_update', { version: models.latestVersion })),
      line('modelsChangeLog', describe(models.cloudData?.description), { className: 'is-change-log' }),
      button('modelsDownloadButton', t('setting.download_update'), () => models.download(), isBusy),
    ];
  };
}
