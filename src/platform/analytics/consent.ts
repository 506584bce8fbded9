import { SETTING_CACHE_KEYS } from '@/protocol/settings';

/** Whether the user lets events about the use of the application leave the computer. */
export const allowsUsageData = (): boolean =>
  localStorage.getItem(SETTING_CACHE_KEYS.SettingAllowUsageData) !== 'false';
