/*
 * Decides how an update of the application is offered and follows it from download to restart.
 * Checks enter through checkForUpdates and lead to a dialog, to a download started at once, or to
 * a download whose dialog comes when it is ready. The host's reports enter through follow, which
 * records the step reached and hands the details to the settings store. Two steps are kept apart:
 * readyStep is how far the host is, the store's autoUpdaterStep is what the dialog shows, and the
 * second follows the first once the user has agreed. Closing hides the dialog first and sets both
 * steps back a moment later.
 */
import { reactive } from 'vue';
import { gtmDialogShow } from '@/platform/analytics/application-events';
import { captureMessage } from '@/platform/analytics/error-reports';
import { autoUpdater } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { postMessageToMain } from '@/platform/view-messages';
import {
  type AutoUpdaterStatus,
  AutoUpdaterStatusType,
  UpdaterErrorCode,
  type UpdateMethod,
  type UpdateOrigin,
  type UpdateRequest,
} from '@/protocol/application-update';
import { MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import type { TextKey } from '@/texts/text-keys';
import { useTabsStore } from '../../tabs/tabs-store';
import { useSettingsStore } from '../../stores/settings-store';
import { UpdaterStep } from '../../stores/software-update-state';
import { type ApplicationUpdates, updateSide } from '../../stores/update-side';
import { tellBackground, tellResult } from './update-notices';

const MAX_RETRY_COUNT = 3;
/**
 * Milliseconds. The step reset and the background notice both wait this long, so that neither
 * happens while the dialog is still fading.
 */
const STEP_RESET = 300;
const FIRST_CHECK_SILENT = 'AUTO_UPDATER_FIRST_CHECK_SILENT';

/** The tab bar's side of the application's own update: how it is offered, fetched and, with the user's leave, installed. */
class AutoUpdaterService implements ApplicationUpdates {
  currentUpdateMethod: UpdateMethod = 'recommend';
  /** The latest step that the host has reached, shown or not. */
  readyStep: UpdaterStep = UpdaterStep.Info;
  /** The user has said yes: from then on the dialog follows the host. */
  alreadyCheckedUpdated = false;
  /** The user has seen the offer, or asked for it. */
  checkedManual = false;
  /** The application quits to be replaced. */
  isCheckQuit = false;
  private isInBackground = false;
  private retryCount = 0;
  private resetTimer: ReturnType<typeof setTimeout> | undefined;

  /**
   * Looked up at each use and not when the service is built, which happens as soon as the module
   * loads.
   */
  private get store() {
    return useSettingsStore();
  }

  /**
   * A manual check comes first and ignores laterRemind, since the user is asking now. The other
   * origins go on only with an offer that is due, can be installed in place and has not been put
   * off.
   */
  checkForUpdates({ laterRemind, from }: { laterRemind: boolean; from: UpdateOrigin }): void {
    if (from === 'manualCheck') return this.handleManualCheck();
    const offer = this.store.softUpdateData;
    if (!offer?.shouldUpdate || !offer.isHotMode || laterRemind) return;
    // Silent wins over forced: an offer with both flags set takes the silent way.
    if (offer.silent) this.handleSilentUpdate();
    else this.offer(offer.forceUpdate ? 'force' : 'recommend');
  }

  private handleManualCheck(): void {
    this.checkedManual = true;
    // Someone who has already agreed returns to the step the host is at, for example a download
    // that went on while the dialog was closed.
    if (this.alreadyCheckedUpdated) this.store.autoUpdaterStep = this.readyStep;
    this.store.showSoftwareUpdate();
  }

  /** The first one is passed over: it may come by itself at a later start. */
  private handleSilentUpdate(): void {
    this.currentUpdateMethod = 'silent';
    if (this.store.autoDlPackage) return this.startAutoDownload();
    // The mark is kept in localStorage and so outlasts a restart. The first silent offer only sets
    // it; a later one finds it and opens the dialog.
    if (localStorage.getItem(FIRST_CHECK_SILENT) === null) localStorage.setItem(FIRST_CHECK_SILENT, 'true');
    else this.store.offerSoftwareUpdate();
  }

  private offer(method: UpdateMethod): void {
    this.currentUpdateMethod = method;
    if (this.store.autoDlPackage) {
      // With automatic download the dialog stays away for now. updateInstallReady offers the
      // update once the package is there.
      this.store.changeSoftwareUpdateVisible(false);
      this.startAutoDownload();
    } else {
      this.store.offerSoftwareUpdate();
      if (method === 'recommend') gtmDialogShow({ name: 'noDownloadUpdate' });
    }
  }

  private createUpdateInfo(): UpdateRequest {
    const { softUpdateData: offer } = this.store;
    return {
      version: offer?.latestVersion ?? '',
      autoDlPackage: this.store.autoDlPackage,
      available: offer?.shouldUpdate ?? false,
      isForceUpdate: offer?.forceUpdate ?? false,
      isHotMode: offer?.isHotMode ?? false,
      isAutoCheck: false,
      contents: offer?.contents ?? [],
      downloadUrl: offer?.downloadUrl ?? [],
      updateMethod: this.currentUpdateMethod,
    };
  }

  private startAutoDownload(): void {
    autoUpdater.updateAvailable(JSON.stringify({ ...this.createUpdateInfo(), isAutoDownload: true }));
  }

  /** The user says yes to what the dialog offers. */
  update(): void {
    const { softUpdateData: offer } = this.store;
    // Has to be set before the download starts, or reach would record the host's steps without
    // showing them.
    this.alreadyCheckedUpdated = true;
    if (offer?.isHotMode) return this.startDownload({ checkUpdateResult: true });
    this.openDownloadPage();
    // All else happens there. Who has to update may have to find it again.
    if (!offer?.forceUpdate) this.store.changeSoftwareUpdateVisible(false);
  }

  /**
   * With checkUpdateResult the step already reached decides: a failed download is retried, one
   * that is under way or finished is merely shown, and only from Info is a new one started.
   * Without it a download starts whatever the step is.
   */
  startDownload({ checkUpdateResult = false } = {}): void {
    if (checkUpdateResult && this.readyStep === UpdaterStep.Fail) return this.retry();
    if (checkUpdateResult && this.readyStep !== UpdaterStep.Info) this.store.autoUpdaterStep = this.readyStep;
    else this.startAutoDownload();
  }

  getDownloadUrl(value: string | string[] | undefined): string | undefined {
    return Array.isArray(value) ? value[0] : value;
  }

  openDownloadPage(): void {
    // Of several addresses the first is used. An empty list or a missing offer gives undefined,
    // and then no window opens.
    const address = this.getDownloadUrl(this.store.softUpdateData?.downloadUrl);
    if (address) window.open(address);
  }

  // ---- what the host tells

  follow(status: AutoUpdaterStatus): void {
    if (status.type === AutoUpdaterStatusType.Error) this.updaterError(status);
    else if (status.type === AutoUpdaterStatusType.DownloadProgress) this.reach(UpdaterStep.Download, status);
    else if (status.type === AutoUpdaterStatusType.UnzipProgress) this.reach(UpdaterStep.Unzip, status);
    else if (status.type === AutoUpdaterStatusType.InstallationReady) this.updateInstallReady(status);
    else logger.warn('Unknown type:', status);
  }

  private reach(step: UpdaterStep, { type, data }: AutoUpdaterStatus): void {
    // Rounded and kept within 0 to 100: 41.6 becomes 42 and 104 becomes 100. A report without a
    // percentage stays without one, so that it isn't taken for 0.
    const percent = data.percent === undefined ? undefined : Math.min(100, Math.max(0, Math.round(data.percent)));
    this.store.updateAutoUpdaterStatus({ type, data: { ...data, percent } });
    this.readyStep = step;
    if (this.alreadyCheckedUpdated) this.store.autoUpdaterStep = step;
  }

  private updateInstallReady(status: AutoUpdaterStatus): void {
    this.reach(UpdaterStep.Success, status);
    // Whoever has agreed already sees the dialog move on by itself, and a silent update isn't
    // announced. Only the remaining case needs an offer here.
    if (!this.alreadyCheckedUpdated && this.currentUpdateMethod !== 'silent') {
      this.store.offerSoftwareUpdate();
      if (this.currentUpdateMethod === 'recommend' && this.store.autoDlPackage)
        gtmDialogShow({ name: 'downloadUpdate' });
    }
    this.handleBackgroundCheck();
  }

  private updaterError(status: AutoUpdaterStatus): void {
    this.readyStep = UpdaterStep.Fail;
    // A cancelled download is no failure to show. readyStep is Fail for a moment, until the
    // delayed reset in closeUpdate puts it back to Info.
    if (status.data.code === UpdaterErrorCode.FAIL_CANCEL_DOWNLOAD) return this.closeUpdate();
    this.reach(UpdaterStep.Fail, status);
    this.handleBackgroundCheck();
  }

  // ---- what the user does next

  retry(): void {
    const { store } = this;
    // Compared before the count goes up: calls that find 0, 1, 2 or 3 start another download, and
    // the one that finds 4 gives up and sends the user to the download page. reset leaves the
    // count alone, so it adds up over the life of the service.
    if (this.retryCount > MAX_RETRY_COUNT) {
      this.openDownloadPage();
      // Gathered before closeUpdate, which sets currentUpdateMethod back to 'recommend'.
      const extra = { hotUpdate: true, hotUpdateMethod: this.currentUpdateMethod, step: this.readyStep };
      this.closeUpdate();
      // From here on update opens the download page instead of fetching, and checkForUpdates no
      // longer offers this version by itself.
      if (store.softUpdateData) store.softUpdateData = { ...store.softUpdateData, isHotMode: false };
      const problem = `[Updater:retry] retry count: ${this.retryCount} > MAX_RETRY_COUNT, don't use hot update`;
      logger.warn(problem);
      captureMessage(problem, { extra, level: 'warning' });
      return;
    }
    this.reset();
    store.resetAutoUpdaterStatus();
    store.autoUpdaterStep = UpdaterStep.Info;
    // Called without checkUpdateResult because readyStep is still Fail here: with it,
    // startDownload would come straight back to retry.
    this.startDownload();
    this.retryCount++;
  }

  /** Goes on while the user works, who is told how it ends. */
  continueInBackground(): void {
    this.isInBackground = true;
    this.store.changeSoftwareUpdateVisible(false);
    setTimeout(tellBackground, STEP_RESET);
  }

  closeUpdate(): void {
    this.store.changeSoftwareUpdateVisible(false);
    this.reset();
    this.store.resetAutoUpdaterStatus();
    // The steps wait until the dialog is gone, or it would jump back to its first page while
    // fading.
    this.resetStepsSoon();
  }

  /** Whoever doesn't want a version that must be installed can't go on. */
  refuse(): void {
    if (this.store.softUpdateData?.forceUpdate) {
      this.isCheckQuit = true;
      void postMessageToMain(MAIN_PROCESS_EVENT.CloseWindow);
    } else this.closeUpdate();
  }

  cancelDownload(): void {
    this.store.changeSoftwareUpdateVisible(false);
    autoUpdater.cancelDownload();
    this.store.resetAutoUpdaterStatus();
    this.resetStepsSoon();
  }

  /** Restarts with the new version, unless a project is still open that the user may want to look after. */
  quitAndInstall(): void {
    const isForced = this.store.softUpdateData?.forceUpdate;
    // Open projects hold back an optional update only. A forced one goes ahead regardless.
    if (!isForced && useTabsStore().currentProjectTabLength > 0) return this.warn('v2_4.please_close_tabs');
    this.isCheckQuit = true;
    autoUpdater.quitAndInstall();
  }

  async viewSoftwareUpdateResult(): Promise<void> {
    const { store } = this;
    // A download still under way just needs its dialog back; closeUpdate would wipe the progress
    // it shows. In the other steps the old state is cleared and the service is asked again.
    if (store.autoUpdaterStep === UpdaterStep.Download || store.autoUpdaterStep === UpdaterStep.Unzip)
      return store.showSoftwareUpdate();
    this.closeUpdate();
    await store.checkSoftwareUpdate({ needShowLatest: true });
  }

  warn(contentI18nKey: TextKey): void {
    useMessageStore().pushMessage({ type: 'warning', contentI18nKey });
  }

  /**
   * Leaves the retry count and the steps alone. retry calls this too, and the count has to survive
   * it.
   */
  private reset(): void {
    this.currentUpdateMethod = 'recommend';
    this.isInBackground = false;
    this.isCheckQuit = false;
  }

  /** When the dialog has faded away. */
  private resetStepsSoon(): void {
    // Closing twice in quick succession leaves one timer, which counts from the later call.
    clearTimeout(this.resetTimer);
    this.resetTimer = setTimeout(() => {
      this.readyStep = UpdaterStep.Info;
      this.store.autoUpdaterStep = UpdaterStep.Info;
    }, STEP_RESET);
  }

  /** Tells whoever has sent the download away how it has ended. */
  private handleBackgroundCheck(): void {
    // A visible dialog already shows the result, so no notice is sent then.
    if (!this.isInBackground || this.store.softwareUpdateVisible) return;
    tellResult(this.readyStep, this.store.softUpdateData?.latestVersion ?? '0');
  }
}

/**
 * Methods called on the proxy have the proxy as their this, so what they write to the fields is
 * seen by Vue, also from inside the timer.
 */
export const autoUpdaterService = reactive(new AutoUpdaterService()) as AutoUpdaterService;
// Runs when the module is loaded, so it has to be imported before updateSide.application can lead
// here.
updateSide.application = autoUpdaterService;
