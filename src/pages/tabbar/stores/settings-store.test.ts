// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { useSettingsStore } from './settings-store';

const switchLevel = vi.fn();

beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
  Object.assign(window, { HxApi: { logger: { emit: () => {}, switchLevel } } });
  setActivePinia(createPinia());
});
afterEach(() => Reflect.deleteProperty(window, 'HxApi'));

it('shows lengths in inches and keeps the tolerance in millimetres', () => {
  const settings = useSettingsStore();
  settings.SettingUpdateUnit('in');
  expect([settings.unit?.scale, settings.dxfStep, settings.dxfParsePrecision]).toEqual([0.0393700787, 0.0001, 0.01]);
});

it('does nothing for a language or a log level that is in use', async () => {
  localStorage.setItem('LANG_KEY', 'en');
  const settings = useSettingsStore();
  await settings.SettingUpdateLang('en-US');
  settings.SettingUpdateLogLevel('info');
  await nextTick();
  expect(localStorage.getItem('LANG_KEY')).toBe('en');
  expect(switchLevel).not.toHaveBeenCalled();
  settings.SettingUpdateLogLevel('debug');
  expect(switchLevel).toHaveBeenCalledWith('debug');
});
