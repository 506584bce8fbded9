/*
 * Builds the rows for the application's own version from the state of the settings store. The
 * returned function is called for each rendering and gives one of two shapes: a single row with a
 * check button, or the current and the latest version, the change log and the widgets of the
 * present update step. The second shape needs both an update in the store and a check that the
 * user made. Checks run through `ask`, so a failed one leaves the shape as it was.
 */
import { ref } from 'vue';
import { t } from '@/texts';
import type { KvxFormEntry } from '@/ui';
import { useSettingsStore } from '../stores/settings-store';
import { UpdaterStep } from '../stores/software-update-state';
import { updateSide } from '../stores/update-side';
import { button, line, rowOf } from './setting-panel';
import { useUpdateQuestions } from './update-questions';

const progress = (id: string, value: number, label: string, attrs: object = {}): KvxFormEntry => ({
  id,
  type: 'progress',
  value,
  label,
  attrs,
});

/** The application's version, and how far a newer one is. */
export function useSoftwareEntries(): () => KvxFormEntry[] {
  const store = useSettingsStore();
  const { ask, describe, version } = useUpdateQuestions();
  const hasChecked = ref(false);

  // A failed check returns early, so neither flag claims that the user knows the result.
  async function checkSoftware(): Promise<void> {
    if (!(await ask(() => store.checkSoftwareUpdate()))) return;
    hasChecked.value = true;
    if (updateSide.application) updateSide.application.checkedManual = true;
  }

  // When the application side exists its flag decides, even when it is false; `hasChecked` counts
  // only where there is no such side.
  const isKnownToUser = () => updateSide.application?.checkedManual ?? hasChecked.value;

  // In hot mode the button runs the store's check again and opens no window. Otherwise the
  // application side picks the address, and without its answer the first one is taken: ['a', 'b']
  // gives 'a'. With no address nothing opens.
  function takeUpdate(): unknown {
    const { isHotMode, downloadUrl } = store.softUpdateData ?? {};
    if (isHotMode) return ask(() => store.checkSoftwareUpdate());
    const address = updateSide.application?.getDownloadUrl(downloadUrl) ?? downloadUrl?.[0];
    return address && window.open(address);
  }

  function updateWidgets(): KvxFormEntry[] {
    const { application } = updateSide;
    const done = store.autoUpdaterDlProgress;
    switch (store.autoUpdaterStep) {
      case UpdaterStep.Download:
        return [progress('softwareDownloadProgress', done, t('v2_1.x_downloaded', { x: done }))];
      case UpdaterStep.Unzip:
        return [
          progress('softwareUnzipProgress', store.autoUpdaterUnzipProgress, t('v2_4.download_complete_installation')),
        ];
      case UpdaterStep.Success:
        return [button('softwareRestart', t('v2_4.restart_update_immediately'), () => application?.quitAndInstall())];
      case UpdaterStep.Fail:
        return [
          progress('softwareFailedProgress', done, t('v2_4.download_failed'), { status: 'warning', warnColor: true }),
          button('softwareRetry', t('v2_4.try_again'), () => application?.retry()),
        ];
      // Any step without a case of its own, also an unset one, offers the update itself.
      default:
        return [
          button(
            'softwareVersionButton',
            t(isKnownToUser() ? 'v2_4.update_immediately' : 'setting.download_update'),
            takeUpdate,
            { type: 'primary' },
          ),
        ];
    }
  }

  return () => {
    const { softUpdateData, checkingUpdate } = store;
    if (!store.shouldUpdate || !isKnownToUser()) {
      const check = button('softwareVersionCheckButton', t('setting.check_update'), checkSoftware, {
        loading: checkingUpdate,
        disabled: checkingUpdate,
      });
      // After a successful check that found nothing, `hasChecked` turns the text from "current
      // version" into "no update".
      return [rowOf('softwareVersion', version(hasChecked.value, store.version), [check])];
    }
    return [
      line('softwareVersion', version(false, store.version)),
      line('softwareLatest', t('setting.need_update', { version: softUpdateData?.latestVersion })),
      line('softwareChangeLog', describe(softUpdateData?.changeLog), { className: 'is-change-log' }),
      ...updateWidgets(),
    ];
  };
}
