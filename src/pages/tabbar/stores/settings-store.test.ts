// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { useSettingsStore } from './settings-store';
import { createSoftwareUpdateState } from './software-update-state';

const switchLevel = vi.fn();
/**
 * Vitest moves vi.mock above the imports, so what its factory uses is hoisted too. checkUpdate
 * reads the value at each call, which lets a test set it later.
 */
const found = vi.hoisted(() => ({ value: null as object | null }));
vi.mock('@/platform/check-update', () => ({ checkUpdate: async () => found.value }));
vi.mock('@/platform/services/service-settings', () => ({
  // Without a commonApi, checkSoftwareUpdate gives up before it calls checkUpdate.
  getServiceSettings: () => ({ environments: { production: { commonApi: 'https://updates.example' } } }),
}));

beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
  Object.assign(window, { HxApi: { logger: { takes: () => false, emit: () => {}, switchLevel } } });
  // A new Pinia makes each test build its store again, from the storage cleared above.
  setActivePinia(createPinia());
});
afterEach(() => Reflect.deleteProperty(window, 'HxApi'));

it('shows lengths in inches and keeps the tolerance in millimetres', () => {
  const settings = useSettingsStore();
  settings.SettingUpdateUnit('in');
  // The unit changes the step of the input, 0.01 to 0.0001, but not the stored precision, which
  // stays 0.01.
  expect([settings.unit?.scale, settings.dxfStep, settings.dxfParsePrecision]).toEqual([0.0393700787, 0.0001, 0.01]);
});

it('does nothing for a language or a log level that is in use', async () => {
  localStorage.setItem('LANG_KEY', 'en');
  const settings = useSettingsStore();
  await settings.SettingUpdateLang('en-US');
  settings.SettingUpdateLogLevel('info');
  await nextTick();
  // The stored 'en' already resolves to 'en-US', so the action returns before it writes; a write
  // would have left 'en-US' here.
  expect(localStorage.getItem('LANG_KEY')).toBe('en');
  expect(switchLevel).not.toHaveBeenCalled();
  settings.SettingUpdateLogLevel('debug');
  expect(switchLevel).toHaveBeenCalledWith('debug');
});

const DAY = 24 * 60 * 60 * 1000;

// Columns: title, who asks, what the check adds to its result, the stored reminder, and whether
// the dialog opens. The time of a reminder is its age here.
it.each([
  ['the start finds an update in place', 'autoUpdater', { isHotMode: true }, undefined, false],
  ['the start finds an installer', 'autoUpdater', {}, undefined, true],
  ['it was put off yesterday', 'autoUpdater', {}, { version: '2.0.0', time: DAY }, false],
  ['it was put off four days ago', 'autoUpdater', {}, { version: '2.0.0', time: 4 * DAY }, true],
  ['another version was put off', 'autoUpdater', {}, { version: '1.0.0', time: DAY }, true],
  ['the firmware tool asks', 'firmware', {}, undefined, false],
  ['the user asks', 'manualCheck', { isHotMode: true }, { version: '2.0.0', time: DAY }, true],
] as const)('offers a newer version or not: %s', async (_, from, update, reminder, isOffered) => {
  found.value = { shouldUpdate: true, ...update };
  // Turns the age into the moment of putting off: DAY becomes the timestamp of 24 hours ago.
  if (reminder)
    localStorage.setItem('SoftwareRemind', JSON.stringify({ ...reminder, time: Date.now() - reminder.time }));
  const state = createSoftwareUpdateState('2.0.0');
  // True in every row, also where no dialog opens: the result tells that a newer version exists,
  // not that it was offered.
  expect(
    await state.checkSoftwareUpdate({ from, considersReminder: from === 'autoUpdater', needShowLatest: true }),
  ).toBe(true);
  expect([state.softwareUpdateVisible.value, state.checkingUpdate.value]).toEqual([isOffered, false]);
});

it('says that nothing is newer only to a user who asks', async () => {
  found.value = null;
  const state = createSoftwareUpdateState('2.0.0');
  // Even with needShowLatest, a check from 'autoUpdater' stays quiet; the same result for
  // 'manualCheck' opens the dialog.
  await state.checkSoftwareUpdate({ from: 'autoUpdater', considersReminder: true, needShowLatest: true });
  expect(state.newestModalVisible.value).toBe(false);
  await state.checkSoftwareUpdate({ from: 'manualCheck', needShowLatest: true });
  expect(state.newestModalVisible.value).toBe(true);
});

it('follows what the host reports and never shows more than all', () => {
  const state = createSoftwareUpdateState('2.0.0');
  state.updateAutoUpdaterStatus({ type: 1, data: { version: '3.0.0', percent: 130 } });
  // This report has no version or percent. It is merged into the one before, so '3.0.0' stays, and
  // 130 is still there to be cut to 100.
  state.updateAutoUpdaterStatus({ type: 1, data: { state: 1 } });
  expect([state.autoUpdaterDlProgress.value, state.autoUpdaterDlState.value?.version]).toEqual([100, '3.0.0']);
});
