// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { getGraphicsCurvesQualityStorage, getHitAreaEnabled, getImageFitSize, useSettingsLocal } from './settings';

beforeEach(() => localStorage.clear());

it('follows every binding of a setting, in this view and in others', async () => {
  const heard = vi.fn();
  const unit = useSettingsLocal('SETTING_UNIT', heard);
  const other = useSettingsLocal('SETTING_UNIT');
  // Reading gives the default `mm` without writing it: the storage entry stays null until a value
  // is set.
  expect([unit.value, localStorage.getItem('SETTING_UNIT')]).toEqual(['mm', null]);
  other.value = 'in';
  await nextTick();
  expect([unit.value, localStorage.getItem('SETTING_UNIT')]).toEqual(['in', 'in']);
  // A window gets no storage event for its own writes, so the event that another view's change
  // would cause is dispatched by hand.
  localStorage.setItem('SETTING_UNIT', 'mm');
  const change = { key: 'SETTING_UNIT', oldValue: 'in', newValue: 'mm', storageArea: localStorage };
  window.dispatchEvent(new StorageEvent('storage', change));
  await nextTick();
  // The first call comes at once, with no old value; then there is one for each change, whichever
  // binding or view made it.
  expect(heard.mock.calls).toEqual([
    ['mm', undefined],
    ['in', 'mm'],
    ['mm', 'in'],
  ]);
});

it('stores switches and records as text', async () => {
  const snapping = useSettingsLocal('ENABLE_SNAPPING');
  const grid = useSettingsLocal('GRID_CONFIG');
  snapping.value = false;
  // Changing a member inside the record has to be enough to store the whole record.
  grid.value.isShow = false;
  await nextTick();
  expect([localStorage.getItem('ENABLE_SNAPPING'), localStorage.getItem('GRID_CONFIG')]).toEqual([
    'false',
    '{"color":"normal","isShow":false}',
  ]);
});

it('reads damaged or unknown values as their defaults', async () => {
  localStorage.setItem('graphics_curves_quality', 'ultra');
  localStorage.setItem('ACCURATE_HIT_AREA', '{');
  localStorage.setItem('FIT_RESIZE', 'null');
  localStorage.setItem('GRID_CONFIG', 'null');
  // `NaN` is not JSON, so it parses to null, which is no number, and the default 0.01 stands.
  localStorage.setItem('SettingDxfPrecision', 'NaN');
  expect([useSettingsLocal('GRID_CONFIG').value, useSettingsLocal('SettingDxfPrecision').value]).toEqual([
    { color: 'normal', isShow: true },
    0.01,
  ]);
  // A record with members missing is laid over the default: `isShow` comes from storage, `color`
  // from the default.
  localStorage.setItem('GRID_CONFIG', '{"isShow":false}');
  expect(useSettingsLocal('GRID_CONFIG').value).toEqual({ color: 'normal', isShow: false });
  expect([getGraphicsCurvesQualityStorage().value, getHitAreaEnabled(), getImageFitSize()]).toEqual([
    'high',
    false,
    null,
  ]);
});
