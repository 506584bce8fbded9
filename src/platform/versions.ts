/** Keys of page storage by which testers replace what an update check sends. */
export const MockDataKeys = {
  AppVer: 'mockAppVersion',
  DeviceId: 'mockUpdateDeviceId',
  FirmwareVer: 'mockFirmwareVersion',
  ExtVer: 'mockExtVersion',
  l10nVer: 'mockL10nVersion',
  ModelsVer: 'mockModelsVersion',
  HotUpdate: 'mockHotUpdate',
  ExtListVer: 'mockExtListVersion',
} as const;
export type MockDataKeys = (typeof MockDataKeys)[keyof typeof MockDataKeys];

export function tryUseMockedData(key: string, value?: string | null): string {
  return localStorage.getItem(key) || value || '';
}

/** The application is too old for what was to be opened or installed. */
export class AppUpdateRequired extends Error {
  override name = 'AppUpdateRequired';

  constructor(message = 'APP_UPDATE_REQUIRED') {
    super(message);
  }
}
