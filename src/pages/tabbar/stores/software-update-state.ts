import { computed, ref, shallowRef } from 'vue';
import { isArm, isMac, isWindows } from '@/platform/bridge';
import { checkUpdate, type UpdateResult } from '@/platform/check-update';
import { LaterReminder } from '@/platform/later-reminder';
import { getDomain } from '@/platform/services/environment';
import { MockDataKeys } from '@/platform/versions';
import {
  type AutoUpdaterStatus,
  AutoUpdaterStatusType,
  UpdaterState,
  type UpdateOrigin,
} from '@/protocol/application-update';
import { updateSide } from './update-side';

/** What the user sees of an update of the application. */
export const UpdaterStep = { Info: 0, Download: 1, Unzip: 2, Success: 3, Fail: 4 } as const;
export type UpdaterStep = (typeof UpdaterStep)[keyof typeof UpdaterStep];

const reminder = new LaterReminder('SoftwareRemind');

const platformKey = () => {
  if (isMac) return isArm ? 'kvx_macos_arm' : 'kvx_macos';
  return isWindows ? 'kvx_win' : 'kvx_linux';
};

type StatusByType = Map<AutoUpdaterStatusType, AutoUpdaterStatus['data']>;
const idle = (): StatusByType =>
  new Map([[AutoUpdaterStatusType.CheckForUpdate, { version: '', state: UpdaterState.Idle, percent: 0 }]]);

interface CheckOptions {
  from?: UpdateOrigin;
  /** Offers no version that the user has put off. */
  considersReminder?: boolean;
  /** Says so when nothing is newer. */
  needShowLatest?: boolean;
  /** This installation can't be replaced in its place. */
  forceInstallerMode?: boolean;
}

/** What is known of a newer version of the application, and how far its installation is. */
export function createSoftwareUpdateState(version: string) {
  const checkingUpdate = ref(false);
  const shouldUpdate = ref(false);
  const softUpdateData = shallowRef<UpdateResult | null>(null);
  /** The dialog shows because the user has asked, or has opened by itself. */
  const dialog = ref<'closed' | 'asked' | 'unasked'>('closed');
  const newestModalVisible = ref(false);
  const autoUpdaterStatus = ref(idle());
  const autoUpdaterStep = ref<UpdaterStep>(UpdaterStep.Info);
  /** This installation can't be replaced in its place. */
  let needsInstaller = false;

  const percentOf = (type: AutoUpdaterStatusType) =>
    computed(() => Math.min(100, autoUpdaterStatus.value.get(type)?.percent ?? 0));

  function updateAutoUpdaterStatus({ type, data }: AutoUpdaterStatus): void {
    autoUpdaterStatus.value.set(type, { ...autoUpdaterStatus.value.get(type), ...data });
  }

  function resetAutoUpdaterStatus(): void {
    autoUpdaterStatus.value = idle();
  }

  function changeSoftwareUpdateVisible(isVisible: boolean): void {
    dialog.value = isVisible ? 'asked' : 'closed';
  }

  const showSoftwareUpdate = () => changeSoftwareUpdateVisible(true);

  function offerSoftwareUpdate(): void {
    dialog.value = 'unasked';
  }

  function showNewestModal(): void {
    newestModalVisible.value = true;
  }

  function softwareLaterRemind(): void {
    reminder.putOff(version);
    changeSoftwareUpdateVisible(false);
  }

  /** Looks for a newer version and offers it. Gives whether there is one; fails when nobody can tell. */
  async function checkSoftwareUpdate({
    from = 'setting',
    considersReminder = false,
    needShowLatest = false,
    forceInstallerMode = false,
  }: CheckOptions = {}): Promise<boolean> {
    needsInstaller ||= forceInstallerMode;
    if (!getDomain().domain.commonApi) {
      if (from === 'autoUpdater') return false;
      throw new Error('No service knows of newer versions.');
    }
    checkingUpdate.value = true;
    try {
      const found = await checkUpdate(version, platformKey(), { mockKey: MockDataKeys.AppVer });
      if (!found?.shouldUpdate && needShowLatest) {
        if (from !== 'firmware' && from !== 'autoUpdater') showNewestModal();
        return shouldUpdate.value;
      }
      const isPutOff = considersReminder && reminder.holds(version);
      softUpdateData.value = found && { ...found, isHotMode: found.isHotMode && !needsInstaller };
      shouldUpdate.value = found?.shouldUpdate ?? false;
      if (from === 'autoUpdater' || from === 'manualCheck')
        updateSide.application?.checkForUpdates({ laterRemind: isPutOff, needShowLatest, from });
      if (shouldUpdate.value && !isPutOff) offerFound(from);
      return shouldUpdate.value;
    } finally {
      checkingUpdate.value = false;
    }
  }

  function offerFound(from: UpdateOrigin): void {
    if (from === 'firmware') return;
    if (from !== 'autoUpdater') showSoftwareUpdate();
    // What the start finds and can be installed in place is offered by the service, in its own time.
    else if (!softUpdateData.value?.isHotMode) offerSoftwareUpdate();
  }

  return {
    checkingUpdate,
    shouldUpdate,
    softUpdateData,
    softwareUpdateVisible: computed(() => dialog.value !== 'closed'),
    isUnasked: computed(() => dialog.value === 'unasked'),
    newestModalVisible,
    autoUpdaterStatus,
    autoUpdaterStep,
    autoUpdaterDlState: computed(() => autoUpdaterStatus.value.get(AutoUpdaterStatusType.DownloadProgress)),
    autoUpdaterDlProgress: percentOf(AutoUpdaterStatusType.DownloadProgress),
    autoUpdaterUnzipProgress: percentOf(AutoUpdaterStatusType.UnzipProgress),
    updateAutoUpdaterStatus,
    resetAutoUpdaterStatus,
    changeSoftwareUpdateVisible,
    showSoftwareUpdate,
    offerSoftwareUpdate,
    showNewestModal,
    softwareLaterRemind,
    checkSoftwareUpdate,
  };
}
