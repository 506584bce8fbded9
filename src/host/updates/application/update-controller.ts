/*
 * Connects the tab bar with the updater for the current platform. Orders come in over ipc and are
 * passed on to the updater, whose events go back as AutoUpdaterStatus messages, with failures
 * turned into protocol codes and, except for cancelled downloads, reported. Installing happens in
 * a quit handler: an order to install records the request and closes the main window, and
 * beforeQuitAndInstall runs when the application quits.
 */
import {
  type AutoUpdaterStatus,
  AutoUpdaterStatusType,
  UpdaterErrorCode,
  type UpdateRequest,
} from '@/protocol/application-update';
import type { AppManager } from '../../app-manager';
import { reportProblem } from '../../reporting';
import type { RequestContext } from '../../request-server';
import { hasSwitch, switchValue } from '../../start-arguments';
import type { BaseUpdater, FailureKind } from './base-updater';
import { type Installation, thisInstallation } from './installation';
import { LinuxUpdater } from './linux-updater';
import { MacUpdater } from './mac-updater';
import { type Programs, programs } from './programs';
import { WindowsUpdater } from './windows-updater';

/**
 * The copyFile entry serves errors whose system code codeOf doesn't single out.
 */
const codes: Record<FailureKind, UpdaterErrorCode> = {
  checkForUpdates: UpdaterErrorCode.FAIL_CHECK_FOR_UPDATE,
  downloadUpdate: UpdaterErrorCode.FAIL_DOWNLOAD,
  unzip: UpdaterErrorCode.FAIL_UNZIP,
  quitAndInstall: UpdaterErrorCode.FAIL_QUIT_AND_INSTALL,
  unmatched: UpdaterErrorCode.FAIL_APP_NOT_MATCH,
  copyFile: UpdaterErrorCode.FAIL_UNKNOWN,
  cancelDownload: UpdaterErrorCode.FAIL_CANCEL_DOWNLOAD,
};

const codeOf = ({ code }: NodeJS.ErrnoException, kind: FailureKind): UpdaterErrorCode => {
  // System codes count for copying the tool alone: ENOENT there means a missing tool, while the
  // same code during unpacking gives FAIL_UNZIP.
  if (kind === 'copyFile' && code === 'ENOENT') return UpdaterErrorCode.FAIL_UPDATER_ENOENT;
  if (kind === 'copyFile' && code === 'EBUSY') return UpdaterErrorCode.FAIL_UPDATER_EBUSY;
  return codes[kind];
};

/**
 * Any platform besides macOS and Windows gets the Linux updater, which offers no hot update. Tests
 * pass their own runner to keep real programs from starting.
 */
export const updaterFor = (installation: Installation, runner: Programs = programs): BaseUpdater => {
  if (installation.platform === 'darwin') return new MacUpdater(installation, runner);
  if (installation.platform === 'win32') return new WindowsUpdater(installation, runner);
  return new LinuxUpdater(installation, runner);
};

type App = Pick<AppManager, 'ipc' | 'winManager' | 'closeMainWindow' | 'disposeBeforeQuitHandlers'>;

/** The application's own update: does what the tab bar asks for, and tells it how that goes. */
export class UpdateController {
  constructor(
    private readonly app: App,
    private readonly updater = updaterFor(thisInstallation()),
  ) {
    this.handleProcess();
    this.followUpdater();
    this.initAutoUpdateIpcEvent();
    app.disposeBeforeQuitHandlers.add(() => updater.beforeQuitAndInstall());
  }

  /** Lets the tab bar look for a newer version. */
  async checkUpdate(): Promise<void> {
    const { updater, app } = this;
    // The probe of the installation is skipped when installer mode is already set.
    const forceInstallerMode = updater.forceInstallerMode || !(await updater.supportHotUpdate());
    const from = 'autoUpdater';
    app.winManager.viewManager.commonView?.tell('CheckSoftwareUpdate', {
      from,
      needCheckRemind: true,
      forceInstallerMode,
    });
  }

  /** The tool that replaces the application starts it with these switches. */
  private handleProcess(): void {
    const updateCode = switchValue('--update-code');
    // A start with this switch has a failed replacement behind it, so this run goes over to the
    // installer.
    if (updateCode !== undefined) {
      this.updater.setInstallerMode();
      reportProblem('[Updater:update-code]', { updateCode });
    }
    // `--updated` wins over an update code; a code without it is logged as a rollback.
    const way = hasSwitch('--updated') ? 'updated' : updateCode === undefined ? 'normal' : 'rollback';
    console.log(`=> [Updater] ${way} start`);
  }

  private followUpdater(): void {
    const { updater } = this;
    // The version is read at the time of telling, so a status carries that of the current request.
    // Without a commonView the status is dropped.
    const tell = (type: AutoUpdaterStatusType, data: Omit<AutoUpdaterStatus['data'], 'version'>) =>
      this.app.winManager.viewManager.commonView?.tell('AutoUpdaterStatus', {
        type,
        data: { version: updater.getUpdateInfo().version, ...data },
      });
    updater.on('DownloadProgress', progress => tell(AutoUpdaterStatusType.DownloadProgress, progress));
    updater.on('UnzipProgress', progress => tell(AutoUpdaterStatusType.UnzipProgress, progress));
    updater.on('InstallationReady', () => {
      const { isHotMode, isForceUpdate, updateMethod } = updater.getUpdateInfo();
      tell(AutoUpdaterStatusType.InstallationReady, { isHotMode, isForceUpdate, updateMethod });
    });
    updater.on('Error', (error, kind) => {
      const code = codeOf(error, kind);
      tell(AutoUpdaterStatusType.Error, { code });
      // The user's own cancelling is told to the tab bar but isn't a problem to report.
      if (code === UpdaterErrorCode.FAIL_CANCEL_DOWNLOAD) return;
      const updateInfo = updater.getUpdateInfo();
      reportProblem('[Updater:error]', { version: updateInfo.version, updateInfo, code });
    });
  }

  private initAutoUpdateIpcEvent(): void {
    // What is asked for here ends in a program that runs: no page but the tab bar's may do so.
    type Order = 'check-for-update' | 'cancel-download' | 'quit-and-install';
    const hear = (channel: Order, act: (text: string) => unknown) =>
      this.app.ipc.on(channel, ({ viewId }: RequestContext, text = '') => {
        // Text left out arrives as an empty string, which suits the two orders that take none.
        if (viewId === 'common') return act(text);
        console.warn('=> [Updater]', channel, 'refused from', viewId);
      });
    hear('check-for-update', async text => {
      const request = JSON.parse(text) as UpdateRequest;
      // Awaited so that the download below starts with the new request in place.
      await this.updater.setUpdateInfo(request);
      // Not awaited: the order is answered at once, and progress or failure reaches the tab bar
      // through the events.
      if (request.isAutoDownload) void this.updater.downloadUpdate();
    });
    hear('cancel-download', () => this.updater.cancelDownload());
    hear('quit-and-install', () => this.quitAndInstall());
  }

  /** A user who stays after all isn't surprised by an installation at a later quit. */
  private async quitAndInstall(): Promise<void> {
    // The request is set before the window closes, because closing may lead to the quit whose
    // handler looks for it.
    this.updater.requestInstall();
    if (!(await this.app.closeMainWindow())) this.updater.withdrawInstall();
  }
}
