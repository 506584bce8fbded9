import { useMessage } from 'naive-ui';
import { computed, ref } from 'vue';
import { logger } from '@/platform/logger';
import { getServiceSettings } from '@/platform/services/service-settings';
import { t } from '@/texts';
import type { KvxFormEntry } from '@/ui';
import { useSettingsStore } from '../stores/settings-store';
import { UpdaterStep } from '../stores/software-update-state';
import { updateSide } from '../stores/update-side';
import { heading, line, rowOf, type SettingPanel } from './setting-panel';
import SettingLink from './setting-link.vue';

type ChangeLog = Record<string, string> | undefined;

const button = (id: string, label: string, onClick: () => unknown, attrs: object = {}): KvxFormEntry => ({
  id,
  type: 'button',
  label,
  attrs: { onClick, ...attrs },
});

const progress = (id: string, value: number, label: string, attrs: object = {}): KvxFormEntry => ({
  id,
  type: 'progress',
  value,
  label,
  attrs,
});

export function useAboutPanel() {
  const store = useSettingsStore();
  const messages = useMessage();
  const hasChecked = ref(false);
  const hasCheckedModels = ref(false);
  const { site = {} } = getServiceSettings();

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

  async function checkSoftware(): Promise<void> {
    if (!(await ask(() => store.checkSoftwareUpdate()))) return;
    hasChecked.value = true;
    if (updateSide.application) updateSide.application.checkedManual = true;
  }

  const describe = (changeLog: ChangeLog) => changeLog?.[store.langVal.split('-')[0]] ?? changeLog?.en ?? 'empty';
  const version = (isLatest: boolean, current: string) =>
    t(isLatest ? 'setting.not_update' : 'setting.current_version', { version: current });

  const isKnownToUser = () => updateSide.application?.checkedManual ?? hasChecked.value;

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

  function softwareEntries(): KvxFormEntry[] {
    const { softUpdateData, checkingUpdate } = store;
    if (!store.shouldUpdate || !isKnownToUser()) {
      const check = button('softwareVersionCheckButton', t('setting.check_update'), checkSoftware, {
        loading: checkingUpdate,
        disabled: checkingUpdate,
      });
      return [rowOf('softwareVersion', version(hasChecked.value, store.version), [check])];
    }
    return [
      line('softwareVersion', version(false, store.version)),
      line('softwareLatest', t('setting.need_update', { version: softUpdateData?.latestVersion })),
      line('softwareChangeLog', describe(softUpdateData?.changeLog), { className: 'is-change-log' }),
      ...updateWidgets(),
    ];
  }

  function modelEntries(): KvxFormEntry[] {
    const { models } = updateSide;
    if (!models?.show) return [];
    const title = heading('update_models', t('v2_1.update_algorithm_package'));
    const isBusy = { loading: models.checkingUpdate, disabled: models.checkingUpdate };
    const current = version(hasCheckedModels.value && !models.shouldUpdate, models.version);
    if (!models.shouldUpdate) {
      const check = async () => {
        if (await ask(() => models.check())) hasCheckedModels.value = true;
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
  }

  const link = (id: string, text: string, href: string | undefined): KvxFormEntry => ({
    id,
    type: 'customComponent',
    customComponent: SettingLink,
    hidden: !href,
    attrs: { text, href },
  });

  return computed((): SettingPanel => {
    const year = new Date().getFullYear();
    return {
      label: t('setting.about_kvx'),
      formData: [
        heading('softwareVersionGroup', t('setting.software_update')),
        ...softwareEntries(),
        {
          id: 'autoDlPackage',
          type: 'checkbox',
          value: store.autoDlPackage,
          label: t('v2_4.automatically_download_installation'),
        },
        {
          id: 'autoUpdateDeviceExt',
          type: 'checkbox',
          value: store.autoUpdateDeviceExt,
          label: t('setting.auto_update_device_ext'),
        },
        ...(updateSide.models?.show ? [heading('about_models', t('v2_1.about_batch_fill'))] : []),
        ...modelEntries(),
        heading('about_software', t('setting.about_software')),
        line('about_name', t('common.app.name')),
        link('privacy_policy', t('setting.privacy_policy'), site.privacyPolicy),
        link('user_agreement', t('setting.user_agreement'), site.userAgreement),
        line('copyright', t('setting.copyright', { previousYear: year - 1, year }), { className: 'is-faint' }),
      ],
      changes: { autoDlPackage: store.SettingAutoDlUpdatePkg, autoUpdateDeviceExt: store.SettingUpdateDevice },
    };
  });
}
