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

/** 1 when `a` is newer, -1 when it is older. Missing parts count as 0; what is no number decides nothing. */
export function compareVersion(
  a: string | null | undefined,
  b: string | null | undefined,
  onlyFirstTwo = false,
): 1 | 0 | -1 {
  if (!a || !b) return 0;
  const [left, right] = [a.split('.'), b.split('.')];
  const count = onlyFirstTwo ? 2 : Math.max(left.length, right.length);
  for (let index = 0; index < count; index++) {
    const difference = Number.parseInt(left[index] ?? '0', 10) - Number.parseInt(right[index] ?? '0', 10);
    if (difference > 0) return 1;
    if (difference < 0) return -1;
  }
  return 0;
}

/** 2.3.15 becomes 20315. */
export function convertVersionToNumber(version = '1.0.0'): number {
  const [major = 0, minor = 0, patch = 0] = version.split('.').map(part => Number.parseInt(part, 10) || 0);
  return major * 10000 + minor * 100 + patch;
}

/** The application is too old for what was to be opened or installed. */
export class AppUpdateRequired extends Error {
  override name = 'AppUpdateRequired';

  constructor(message = 'APP_UPDATE_REQUIRED') {
    super(message);
  }
}
