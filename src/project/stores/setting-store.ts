/*
 * Gathers the length unit, the version and the links for the settings pages; only the unit is tied
 * to a stored setting.
 */
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { getServiceSettings } from '@/platform/services/service-settings';
import { useSettingsLocal } from '@/platform/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { getUnitData, UNIT_TYPE } from '@/protocol/units';
import { VERSION } from '../document/build';

/** What the settings pages show; the length unit follows the stored setting. */
export const useSettingStore = defineStore('settingStore', () => {
  // Millimetres apply until the stored setting arrives, and again if it names a unit that
  // `getUnitData` doesn't know.
  const unit = shallowRef(getUnitData(UNIT_TYPE.MM));
  useSettingsLocal(
    SETTING_CACHE_KEYS.SettingUnit,
    stored => (unit.value = getUnitData(stored) ?? getUnitData(UNIT_TYPE.MM)),
  );
  // Without a `site` entry the links become empty strings instead of failing here.
  const { site = {} } = getServiceSettings();
  return {
    unit,
    version: ref(VERSION),
    privacyPolicyUrl: ref(site.privacyPolicy ?? ''),
    userAgreementUrl: ref(site.userAgreement ?? ''),
    downloadUrl: ref(''),
  };
});
