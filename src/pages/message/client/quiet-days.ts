const KEY = 'notDisturbTime';
const SEVEN_DAYS = 7 * 24 * 3600 * 1000;

/** Whether the user has asked for seven days without dialogs, and they aren't over. */
export const isQuiet = (): boolean => Number(localStorage.getItem(KEY)) - Date.now() > 0;

export function setQuiet(isOn: boolean): void {
  if (isOn) localStorage.setItem(KEY, String(Date.now() + SEVEN_DAYS));
  else localStorage.removeItem(KEY);
}
