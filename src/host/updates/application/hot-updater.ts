/*
 * Carries an update from its package to a replaced application without running an installer.
 * doUnzip empties the update folder, has the subclass unpack into it, checks that the expected
 * program is there and copies the replacing tool; isReady is called once all of that has worked.
 * At the install step, doCustomInstall starts the tool for a hot update and the installer
 * otherwise. The task record and disableHotMode carry the outcome of one attempt over to the next.
 */
import { mkdir, rm } from 'node:fs/promises';
import { UpdaterState } from '@/protocol/application-update';
import { exists } from '../../files/exists';
import { withUnlock } from '../../files/unlock-files';
import { BaseUpdater, throttled } from './base-updater';
import type { Installation } from './installation';
import { type Programs, retryWithBackoff } from './programs';
import { TaskRecord } from './task-record';

/** The package is sound, but holds another program. */
class Unmatched extends Error {}

/**
 * Unpacks the new version beside the running one; a tool of the maker puts it in its place after the application has
 * quit.
 */
export abstract class HotUpdater extends BaseUpdater {
  protected readonly task: TaskRecord;
  private unzipPromise: Promise<void> | undefined;

  constructor(at: Installation, programs: Programs) {
    super(at, programs);
    this.task = new TaskRecord(at.userData);
    // This runs up to its first await before the subclass's fields are set. So the task must be
    // assigned above, and backupDir may be read only after that await.
    void this.cleanBackup().catch((error: unknown) => console.error('=> [Updater] cleanBackup failed:', error));
  }

  /** Where the new version is unpacked. */
  protected abstract readonly updateDir: string;
  /** What an earlier run of the tool has left of the old version. */
  protected abstract readonly backupDir: string;
  /** Exists as soon as the new version is unpacked. */
  protected abstract readonly unpacked: string;
  protected abstract readonly toolName: string;

  protected abstract canReplace(): Promise<void>;
  /**
   * Must leave `unpacked` in place. A rejection turns hot mode off, whereas a missing `unpacked`
   * counts as another application's package.
   */
  protected abstract unpack(source: string, onPercent: (percent: number) => void): Promise<void>;
  /** Rejects when the tool didn't come with the application. */
  protected findTool(): Promise<void> {
    return Promise.resolve();
  }
  protected abstract copyTool(): Promise<void>;
  protected abstract startTool(restart: boolean): Promise<boolean>;

  async supportHotUpdate(): Promise<boolean> {
    if (this.disableHotMode || !this.at.executable) return false;
    try {
      await this.canReplace();
      return true;
    } catch (error) {
      console.warn('=> [Updater] Hot update is not supported', error);
      return false;
    }
  }

  protected override doUnzip(source: string): Promise<void> {
    if (this.unzipPromise) console.log('=> [Updater] doUnzip task already in progress...');
    // Calls that overlap share one promise, since two runs would empty the same folder under each
    // other. It is cleared at the end, failed or not, so that a later call starts afresh.
    this.unzipPromise ??= this.unzip(source).finally(() => (this.unzipPromise = undefined));
    return this.unzipPromise;
  }

  protected async removeDir(folder: string): Promise<void> {
    // A failure is logged and swallowed, so callers go on with the folder possibly still there.
    await withUnlock(folder, () => rm(folder, { recursive: true, force: true, maxRetries: 3 })).catch(
      (error: unknown) => console.error('=> [Updater] remove', folder, error),
    );
  }

  protected override async doCustomInstall(restart: boolean): Promise<boolean> {
    if (!this.updateInfo.isHotMode) return this.startInstaller();
    return this.startTool(restart);
  }

  protected startInstaller(): Promise<boolean> {
    return this.quitAndInstallNormalMode();
  }

  protected async start(command: string, args: string[]): Promise<boolean> {
    console.log('=> [Updater] spawn:', command, ...args);
    try {
      return await this.programs.spawnDetached(command, args);
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      console.error(`=> [Updater] Execute ${command} failed: code=${code}, message=${message}`);
      // A program that can't be started gives installFailed's answer instead of a rejection.
      return this.installFailed(error);
    }
  }

  private async cleanBackup(): Promise<void> {
    await this.task.clear();
    if (this.at.executable && (await exists(this.backupDir))) await this.removeDir(this.backupDir);
  }

  private async unzip(source: string): Promise<void> {
    // Both must hold: the record names the package, and `unpacked` shows that its result is still
    // there. The tool is copied again even then.
    if ((await this.task.read()) === source && (await exists(this.unpacked))) {
      console.log('=> [Updater] doUnzip task not start: already done before');
      return this.doCopyUpdater();
    }
    const tell = (state: UpdaterState, percent: number) => this.emit('UnzipProgress', { state, percent });
    try {
      // The record goes before the folder does; otherwise a run that stops midway would leave a
      // record of work that is no longer there.
      await this.task.clear();
      await this.removeDir(this.updateDir);
      await mkdir(this.updateDir, { recursive: true });
      tell(UpdaterState.Busy, 0);
      await this.unpack(
        source,
        throttled(percent => tell(UpdaterState.Busy, percent)),
      );
      if (!(await exists(this.unpacked))) throw new Unmatched('Executable not match');
      await this.task.write(source);
    } catch (error) {
      await this.removeDir(this.updateDir);
      const isOther = error instanceof Unmatched;
      // A package of another application says nothing against unpacking here, so hot mode stays on
      // for the next one.
      if (!isOther) this.disableHotMode = true;
      return this.dispatchError(error, isOther ? 'unmatched' : 'unzip');
    }
    tell(UpdaterState.Finished, 100);
    await this.doCopyUpdater();
  }

  /** The tool runs from a copy of its own, since it replaces the folder that it came with. */
  private async doCopyUpdater(): Promise<void> {
    try {
      await this.findTool();
      // Makes up to five tries, with pauses of 50, 200, 450 and 800 ms. findTool stays outside, so
      // a missing tool fails at once and its error keeps the system's code.
      await retryWithBackoff(`copyFile ${this.toolName}`, () => this.copyTool());
    } catch (error) {
      console.error('=> [Updater] copyFile failed:', error);
      this.disableHotMode = true;
      return this.dispatchError(error, 'copyFile');
    }
    this.isReady();
  }
}
