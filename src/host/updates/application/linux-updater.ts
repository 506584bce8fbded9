import { BaseUpdater } from './base-updater';

/** The user's system installs the package. */
export class LinuxUpdater extends BaseUpdater {
  supportHotUpdate(): Promise<boolean> {
    return Promise.resolve(false);
  }

  protected doCustomInstall(): Promise<boolean> {
    return this.quitAndInstallNormalMode();
  }
}
