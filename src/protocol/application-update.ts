/** What the host and the tab bar tell each other while the application itself is being updated. */

import type { PackageFile } from './content-updates';

export const AutoUpdaterStatusType = {
  CheckForUpdate: 0,
  DownloadProgress: 1,
  UnzipProgress: 2,
  InstallationReady: 3,
  Error: 4,
} as const;
export type AutoUpdaterStatusType = (typeof AutoUpdaterStatusType)[keyof typeof AutoUpdaterStatusType];

export const UpdaterState = { Idle: 0, Busy: 1, Finished: 2, Cancelled: 3 } as const;
export type UpdaterState = (typeof UpdaterState)[keyof typeof UpdaterState];

export const UpdaterErrorCode = {
  SUCCESS: 0,
  FAIL_CHECK_FOR_UPDATE: 1,
  FAIL_DOWNLOAD: 2,
  FAIL_UNZIP: 3,
  FAIL_QUIT_AND_INSTALL: 4,
  FAIL_APP_NOT_MATCH: 5,
  FAIL_UPDATER_ENOENT: 6,
  FAIL_UPDATER_EBUSY: 7,
  FAIL_CANCEL_DOWNLOAD: 8,
  FAIL_UNKNOWN: 9,
} as const;
export type UpdaterErrorCode = (typeof UpdaterErrorCode)[keyof typeof UpdaterErrorCode];

export type UpdateMethod = 'silent' | 'recommend' | 'force';

/** Who asks for a newer version: the settings, the firmware tool, the start, or the application's menu. */
export type UpdateOrigin = 'setting' | 'firmware' | 'autoUpdater' | 'manualCheck';

export interface AutoUpdaterStatus {
  type: AutoUpdaterStatusType;
  data: {
    version?: string;
    state?: UpdaterState;
    /** 0 to 100. */
    percent?: number;
    code?: UpdaterErrorCode;
    isHotMode?: boolean;
    isForceUpdate?: boolean;
    updateMethod?: UpdateMethod;
  };
}

/** Travels as JSON text on "check-for-update". */
export interface UpdateRequest {
  version: string;
  /** The user lets packages be fetched without being asked. */
  autoDlPackage: boolean;
  available: boolean;
  isForceUpdate: boolean;
  /** The package replaces the application in its place, without an installer. */
  isHotMode: boolean;
  isAutoCheck: boolean;
  contents: PackageFile[];
  downloadUrl: string[];
  updateMethod: UpdateMethod;
  isAutoDownload?: boolean;
}
