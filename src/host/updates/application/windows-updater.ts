/*
 * Supplies the Windows steps of an application update: a check that the program's folder can be
 * written, unpacking into `update` below it, and the start of the tool or installer that does the
 * rest. The paths for unpacking, backup and check derive from the folder of `at.executable`.
 * `copyTool` has to come before `startTool`, which runs the copy in the user's data folder and not
 * the one among the tools.
 */
import { constants } from 'node:fs';
import { access, copyFile, mkdir, rmdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { HotUpdater } from './hot-updater';

export class WindowsUpdater extends HotUpdater {
  protected readonly toolName = 'win-updater.exe';

  private get appRoot(): string {
    return dirname(this.at.executable ?? '');
  }

  protected get updateDir(): string {
    return join(this.appRoot, 'update');
  }

  protected get unpacked(): string {
    return join(this.updateDir, basename(this.at.executable ?? ''));
  }

  protected get backupDir(): string {
    return join(this.appRoot, '.backup');
  }

  private get tool(): string {
    return join(this.at.userData, this.toolName);
  }

  protected override get packagePattern(): RegExp {
    // `\D+` wants at least one character between name and version: if `namePattern` were `App`,
    // `app-x-1.2.3.exe` would give `1.2.3`, but `App1.2.3.exe` wouldn't match.
    return new RegExp(`^${this.namePattern}\\D+(\\d+\\.\\d+\\.\\d+).*`, 'i');
  }

  protected async canReplace(): Promise<void> {
    await access(this.appRoot, constants.R_OK | constants.W_OK);
    const probe = join(this.appRoot, '.update_tmp');
    // On Windows `access` doesn't look at access control lists, so only making a folder shows
    // whether writing is allowed. `recursive` accepts a probe that an earlier run has left.
    await mkdir(probe, { recursive: true });
    await rmdir(probe);
  }

  protected unpack(source: string, onPercent: (percent: number) => void): Promise<void> {
    const args = ['x', source, `-o${this.updateDir}`, '-y', '-bsp1', '-bso0'];
    return this.programs.spawnAndWait(join(this.at.tools, '7za.exe'), args, text => {
      // Takes the first percentage of each piece of output: ` 42% 17` reports 42. Text without one
      // reports nothing, while `0%` does count, as the string "0" is truthy.
      const percent = /(\d+)%/.exec(text)?.[1];
      if (percent) onPercent(Number(percent));
    });
  }

  protected copyTool(): Promise<void> {
    return copyFile(join(this.at.tools, this.toolName), this.tool);
  }

  protected startTool(restart: boolean): Promise<boolean> {
    const { executable = '', logs, appName } = this.at;
    const log = join(logs, 'win-updater.log');
    const guid = process.env.APP_GUID ?? '';
    // The arguments go by position, so a missing GUID is passed as an empty string.
    return this.start(this.tool, [executable, String(restart), log, appName, this.updateInfo.version, guid]);
  }

  protected override startInstaller(): Promise<boolean> {
    return this.start(this.installer, ['--updated']);
  }
}
