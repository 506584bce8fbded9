import { EventEmitter } from 'node:events';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { type UpdateMethod, type UpdateRequest, UpdaterState } from '@/protocol/application-update';
import type { PackageFile } from '@/protocol/content-updates';
import { compareVersion } from '@/protocol/versions';
import { downloadVerified, hasDigest } from '../../files/verified-download';
import type { Installation } from './installation';
import type { Programs } from './programs';

/** What went wrong, by the work that failed. */
export type FailureKind =
  'downloadUpdate' | 'cancelDownload' | 'unzip' | 'unmatched' | 'copyFile' | 'quitAndInstall' | 'checkForUpdates';

interface Progress {
  state: UpdaterState;
  percent: number;
}

interface UpdaterEvents {
  DownloadProgress: [Progress];
  UnzipProgress: [Progress];
  InstallationReady: [];
  Error: [error: Error, kind: FailureKind];
}

export interface UpdateInfo {
  version: string;
  isHotMode: boolean;
  isForceUpdate: boolean;
  autoDlPackage: boolean;
  updateMethod: UpdateMethod;
  file: { name: string; size: number; md5: string; url: string };
}

const nothingKnown = (): UpdateInfo => ({
  version: '',
  isHotMode: false,
  isForceUpdate: false,
  autoDlPackage: false,
  updateMethod: 'recommend',
  file: { name: '', size: 0, md5: '', url: '' },
});

/** Nothing may arrive for so long before a download counts as dead. */
const STALL_LIMIT = 10_000;
const PROGRESS_PAUSE = 500;
const CANCELLED = 'CancelledDownload';

const HOT_PACKAGE = /\.(zip|7z)$/i;
const INSTALLERS: Partial<Record<NodeJS.Platform, RegExp>> = { darwin: /\.dmg$/i, win32: /\.exe$/i };
const LINUX_PACKAGE = /\.(AppImage|deb|rpm|run|flatpak|snap|zip|7z|tar\.\w+)$/i;
const isPlainName = (name: unknown) => typeof name === 'string' && /^[\p{L}\d][\p{L}\d _.()+-]*$/u.test(name);

/** At most one call in so many milliseconds: the first at once, and none afterwards for what was left out. */
export const throttled = <Args extends unknown[]>(call: (...args: Args) => void, delay = PROGRESS_PAUSE) => {
  let next = 0;
  return (...args: Args): void => {
    if (performance.now() < next) return;
    next = performance.now() + delay;
    call(...args);
  };
};

/** Fetches a package of the application and keeps it until the application quits. What becomes of it, each system says. */
export abstract class BaseUpdater extends EventEmitter<UpdaterEvents> {
  protected updateInfo = nothingKnown();
  /** In-place updates have failed in this run, or can't work here. */
  protected disableHotMode = false;
  protected onceQuitAndInstallCalled = false;
  protected isInstallationReady = false;
  /** A package that the user's system installs. */
  protected installer = '';
  forceInstallerMode = false;
  private running: AbortController | undefined;

  constructor(
    protected readonly at: Installation,
    protected readonly programs: Programs,
  ) {
    super();
    void this.cleanup().catch((error: unknown) => console.error('=> [Updater] cleanup failed:', error));
  }

  /** Whether this installation can be replaced in its place. */
  abstract supportHotUpdate(): Promise<boolean>;

  /** Hands the fetched package over. */
  protected abstract doCustomInstall(restart: boolean): Promise<boolean>;

  /** Unpacks a package that replaces the application in its place. */
  protected doUnzip(_source: string): Promise<void> {
    return Promise.resolve();
  }

  /** After this only installers are offered. */
  setInstallerMode(): void {
    this.forceInstallerMode = true;
  }

  getUpdateInfo(): UpdateInfo {
    return this.updateInfo;
  }

  async setUpdateInfo({ contents = [], ...request }: UpdateRequest): Promise<void> {
    const isHot = request.isHotMode && (await this.supportHotUpdate());
    if (request.isHotMode && !isHot) this.disableHotMode = true;
    const chosen = contents.find(({ name }) => isPlainName(name) && this.fits(name, isHot));
    if (!chosen) {
      console.error('=> [Updater] setUpdateInfo: no package fits', contents.map(({ name }) => name).join());
      this.updateInfo = nothingKnown();
      return;
    }
    const { version, autoDlPackage, updateMethod, isForceUpdate } = request;
    const file = toFile(chosen);
    this.updateInfo = { version, autoDlPackage, updateMethod, isHotMode: isHot, isForceUpdate, file };
  }

  async downloadUpdate(): Promise<void> {
    if (this.running) return console.log('=> [Updater] downloadUpdate task is in progress');
    this.isInstallationReady = false;
    const { version, file } = this.updateInfo;
    const running = new AbortController();
    this.running = running;
    try {
      if (!version) throw new Error('Please check update first');
      const path = join(this.at.userData, file.name);
      if (file.md5 && (await hasDigest(path, file.md5))) {
        console.log('=> [Updater] doDownload task not start: downloaded file is available');
      } else {
        this.emit('DownloadProgress', { state: UpdaterState.Busy, percent: 0 });
        await this.doDownload(path, running.signal);
        this.emit('DownloadProgress', { state: UpdaterState.Finished, percent: 100 });
      }
      this.running = undefined;
      await this.updateDownloaded(path);
    } catch (error) {
      this.dispatchError(error, running.signal.aborted ? 'cancelDownload' : 'downloadUpdate');
    } finally {
      if (this.running === running) this.running = undefined;
    }
  }

  cancelDownload(): void {
    if (!this.running) return console.log('=> [Updater] cancelDownload task: nothing is downloaded');
    this.running.abort(new Error(CANCELLED));
    this.emit('DownloadProgress', { state: UpdaterState.Cancelled, percent: 0 });
  }

  /** The next quit installs and starts the application again. */
  requestInstall(): void {
    console.log('=> [Updater] quitAndInstall');
    this.onceQuitAndInstallCalled = true;
  }

  /** The user stays: a later, ordinary quit has nothing to do with the request. */
  withdrawInstall(): void {
    this.onceQuitAndInstallCalled = false;
  }

  /** Run while the application quits. Answers whether it may go on. */
  async beforeQuitAndInstall(): Promise<boolean> {
    const requested = this.onceQuitAndInstallCalled;
    const isSilent = this.isInstallationReady && this.updateInfo.updateMethod === 'silent';
    if (!requested && !isSilent) {
      console.log('=> [Updater] doInstall task not start');
      return true;
    }
    return (await this.doCustomInstall(requested)) || !requested;
  }

  protected async updateDownloaded(path: string): Promise<void> {
    if (this.updateInfo.isHotMode) return this.doUnzip(path);
    this.installer = path;
    this.isReady();
  }

  protected isReady(): void {
    this.isInstallationReady = true;
    this.emit('InstallationReady');
  }

  protected dispatchError(error: unknown, kind: FailureKind): void {
    console.error('=> [Updater] error', kind, error);
    this.emit('Error', error instanceof Error ? error : new Error(String(error)), kind);
  }

  /** The installer, or the tool that replaces the application, has not started. */
  protected installFailed(error: unknown): false {
    this.onceQuitAndInstallCalled = false;
    this.dispatchError(error, 'quitAndInstall');
    return false;
  }

  protected async quitAndInstallNormalMode(): Promise<boolean> {
    const problem = await this.programs.openPath(this.installer);
    return problem ? this.installFailed(problem) : true;
  }

  /** Which files of the user's folder are packages of ours; the group is their version. */
  protected get packagePattern(): RegExp | undefined {
    return undefined;
  }

  /** Removes packages that are no newer than what runs. */
  protected async cleanup(): Promise<void> {
    const pattern = this.packagePattern;
    if (!pattern) return;
    for (const name of await readdir(this.at.userData).catch(() => [])) {
      const version = pattern.exec(name)?.[1];
      if (!version || compareVersion(version, this.at.version) > 0) continue;
      const path = join(this.at.userData, name);
      if (!(await stat(path)).isFile()) continue;
      console.log('=> [Updater] remove old version file:', path);
      await this.unmount(path);
      await rm(path, { force: true });
    }
  }

  protected unmount(_path: string): Promise<void> {
    return Promise.resolve();
  }

  /** The application's name as packages spell it, for a pattern. */
  protected get namePattern(): string {
    return this.at.appName.replaceAll(/[.*+?^${}()|[\]\\]/g, '\\$&').replaceAll(/\s+/g, '[\\s-]');
  }

  private fits(name: string, isHot: boolean): boolean {
    if (isHot) return HOT_PACKAGE.test(name);
    return (INSTALLERS[this.at.platform] ?? LINUX_PACKAGE).test(name);
  }

  private async doDownload(path: string, signal: AbortSignal): Promise<void> {
    const { url, md5 } = this.updateInfo.file;
    const start = performance.now();
    const onProgress = throttled((fraction: number, { loaded, total }: { loaded: number; total: number }) => {
      const speed = Math.floor(loaded / 1024 / ((performance.now() - start) / 1000));
      const percent = fraction * 100;
      console.log(`doDownload task progress: ${loaded}/${total} (${Math.round(percent)}%) ${speed}KB/s`);
      if (percent > 0) this.emit('DownloadProgress', { state: UpdaterState.Busy, percent });
    });
    await downloadVerified({ url, md5, path }, { signal, onProgress, idleLimit: STALL_LIMIT });
  }
}

const toFile = ({ name, fileSize = 0, md5, url }: PackageFile) => ({ name, size: fileSize, md5, url });
