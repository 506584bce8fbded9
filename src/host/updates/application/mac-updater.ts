/*
 * Supplies the macOS folders and commands for a hot update. The new bundle is unpacked with ditto
 * into the update folder under userData, the tool is copied in beside it, and at the install step
 * that copy is told which bundle to replace with which.
 */
import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { HotUpdater } from './hot-updater';

const DITTO = '/usr/bin/ditto';

export class MacUpdater extends HotUpdater {
  protected readonly toolName = 'mac-updater';
  private isUpdaterRunning = false;

  /** The application's bundle. */
  private get appRoot(): string {
    // From /Applications/Loom.app/Contents/MacOS/Loom, dirname gives the MacOS folder, and two
    // steps up lead to /Applications/Loom.app.
    return join(dirname(this.at.executable ?? ''), '../..');
  }

  protected get updateDir(): string {
    return join(this.at.userData, 'update');
  }

  protected get unpacked(): string {
    return join(this.updateDir, `${this.at.appName}.app`);
  }

  protected get backupDir(): string {
    return `${this.unpacked}.bak`;
  }

  private get tool(): string {
    // Lies inside updateDir, which is emptied before unpacking, so the copy has to be made after
    // that.
    return join(this.updateDir, this.toolName);
  }

  protected override get packagePattern(): RegExp {
    // Group 1 takes the three-part version: 1.2.0 from Loom-1.2.0.zip.
    return new RegExp(`^${this.namePattern}[-|\\s](\\d+\\.\\d+\\.\\d+).*`, 'i');
  }

  protected canReplace(): Promise<void> {
    return access(this.appRoot, constants.R_OK | constants.W_OK);
  }

  protected async unpack(source: string): Promise<void> {
    await this.programs.spawnAndWait(DITTO, ['-xk', source, this.updateDir]);
    // The quarantine mark would have macOS check the new bundle as a fresh download. Failing to
    // remove it is only a warning and doesn't undo the unpacking.
    await this.programs
      .spawnAndWait('xattr', ['-d', '-r', 'com.apple.quarantine', this.unpacked])
      .catch((error: unknown) => console.warn('=> [Updater] quarantine', error));
  }

  protected override findTool(): Promise<void> {
    return access(join(this.at.tools, this.toolName), constants.R_OK);
  }

  protected copyTool(): Promise<void> {
    return this.programs.spawnAndWait(DITTO, [join(this.at.tools, this.toolName), this.tool]);
  }

  protected async startTool(restart: boolean): Promise<boolean> {
    const args = [this.appRoot, this.unpacked, this.at.logs, ...(restart ? ['--restart'] : [])];
    // Once the tool has started, later calls answer true without starting a second one; after a
    // false answer they try again.
    this.isUpdaterRunning ||= await this.start(this.tool, args);
    return this.isUpdaterRunning;
  }

  /** An image that is still mounted can't be removed as a file. */
  protected override async unmount(path: string): Promise<void> {
    if (!path.endsWith('.dmg')) return;
    await this.programs
      .spawnAndWait('hdiutil', ['detach', `/Volumes/${this.at.appName}`])
      .catch((error: unknown) => console.log('=> [Updater] detach', error));
  }
}
