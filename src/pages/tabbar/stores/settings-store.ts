/*
 * Keeps the user's settings in refs bound to their storage keys, and gives them out as computed
 * values that can't be assigned. Changes go through the Setting... actions, which write the ref
 * and, where needed, also tell analytics, the other views or the bridge. Values that take effect
 * at the next start are copied once into atStart when the store is created. The state of the
 * application's update is built from the version and merged into the same store.
 */
import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import { gtmDxfPrecision, gtmSwitch } from '@/platform/analytics/application-events';
import { version as applicationVersion } from '@/platform/bridge';
import { getAccountClient } from '@/platform/services/account-client';
import { setClientLang } from '@/platform/services/environment';
import { useSettingsLocal } from '@/platform/settings';
import { postMessageToAllView } from '@/platform/view-messages';
import { LANGUAGES } from '@/protocol/languages';
import { DXF_PARSER_VERSION, SETTING_CACHE_KEYS } from '@/protocol/settings';
import { getUnitData } from '@/protocol/units';
import { getBridge } from '@/platform/get-bridge';
import { localization } from '@/texts';
import { createSoftwareUpdateState } from './software-update-state';

// Runs when the module loads, before a store exists. Without a known version the client gets an
// empty text.
getAccountClient().appVersion = applicationVersion ?? '';

/** The user's settings, where they are changed. All other pages follow page storage. */
export const useSettingsStore = defineStore('settingsStore', () => {
  // Not returned from the store: pages read the getters, and the actions below are the way to
  // write.
  const stored = {
    unit: useSettingsLocal(SETTING_CACHE_KEYS.SettingUnit),
    pressUnit: useSettingsLocal(SETTING_CACHE_KEYS.SettingPressUnit),
    lang: useSettingsLocal(SETTING_CACHE_KEYS.SettingLangKey),
    snapping: useSettingsLocal(SETTING_CACHE_KEYS.SettingEnableSnapping),
    showFill: useSettingsLocal(SETTING_CACHE_KEYS.SettingEnableShowFill),
    hitArea: useSettingsLocal(SETTING_CACHE_KEYS.SettingFitArea),
    updateDevice: useSettingsLocal(SETTING_CACHE_KEYS.SettingUpdateDevice),
    autoDownload: useSettingsLocal(SETTING_CACHE_KEYS.SettingAutoDlUpdatePkg),
    fitResize: useSettingsLocal(SETTING_CACHE_KEYS.SettingFitResize),
    dxfParser: useSettingsLocal(SETTING_CACHE_KEYS.SettingDxfParser),
    dxfPrecision: useSettingsLocal(SETTING_CACHE_KEYS.SettingDxfPrecision),
    logLevel: useSettingsLocal(SETTING_CACHE_KEYS.SettingLogLevel),
    allowUsageData: useSettingsLocal(SETTING_CACHE_KEYS.SettingAllowUsageData),
  };
  // Stays empty until UpdateLangOptions is called.
  const langOptions = ref<{ value: string; label: string }[]>([]);
  // Its value is handed to createSoftwareUpdateState once, as plain text; a later change of this
  // ref doesn't reach the update check.
  const version = ref(applicationVersion ?? '');
  /** What waits for the next start has the value of this one until then. */
  const atStart = { hitArea: stored.hitArea.value, showFill: stored.showFill.value };
  const forceUpdateFirmwareVisible = ref(false);
  /** That tool is writing a board. */
  const isWritingFirmware = ref(false);
  /** The field for the key of the test channel. */
  const showUatPwd = ref(false);

  // Not all of these pass the stored value on: unit is looked up by getUnitData, langVal is
  // resolved to a supported language, and dxfStep is derived, 0.0001 for 'in' and 0.01 for any
  // other unit.
  const getters = {
    unit: computed(() => getUnitData(stored.unit.value)),
    pressUnit: computed(() => stored.pressUnit.value),
    dxfStep: computed(() => (stored.unit.value === 'in' ? 0.0001 : 0.01)),
    enableSnapping: computed(() => stored.snapping.value),
    enableShowFill: computed(() => stored.showFill.value),
    hitArea: computed(() => stored.hitArea.value),
    autoUpdateDeviceExt: computed(() => stored.updateDevice.value),
    autoDlPackage: computed(() => stored.autoDownload.value),
    fitResize: computed(() => stored.fitResize.value),
    dxfParser: computed(() => stored.dxfParser.value),
    dxfParsePrecision: computed(() => stored.dxfPrecision.value),
    logLevel: computed(() => stored.logLevel.value),
    allowUsageData: computed(() => stored.allowUsageData.value),
    langVal: computed(() => localization.getLocal(stored.lang.value)),
  };

  const actions = {
    SettingUpdateUnit(unit: string) {
      stored.unit.value = unit;
    },
    SettingUpdatePressUnit(unit: string) {
      stored.pressUnit.value = unit;
    },
    async SettingUpdateLang(lang: string) {
      // Compares with the resolved language, not the stored text: with 'en' stored and resolved to
      // 'en-US', choosing 'en-US' does nothing.
      if (lang === getters.langVal.value) return;
      stored.lang.value = lang;
      setClientLang(lang);
      // Awaited before the views are told, so LanguageChange goes out only when this page has its
      // new texts. If it rejects, no view is told and the caller gets the error.
      await localization.updateLocal(lang);
      await postMessageToAllView({ action: 'LanguageChange', value: lang });
    },
    SettingSnapping(on: boolean) {
      stored.snapping.value = on;
      gtmSwitch({ name: 'snapping', value: on });
    },
    SettingEnableShowFill(on: boolean) {
      stored.showFill.value = on;
    },
    // Changes the stored value only; atStart.hitArea keeps the old one for whoever must wait for
    // the next start.
    SettingHitArea(on: boolean) {
      stored.hitArea.value = on;
      gtmSwitch({ name: 'accurateHitArea', value: on });
    },
    SettingUpdateDevice(on: boolean) {
      stored.updateDevice.value = on;
      gtmSwitch({ name: 'autoUpdateDeviceExt', value: on });
    },
    SettingAutoDlUpdatePkg(on: boolean) {
      stored.autoDownload.value = on;
      gtmSwitch({ name: 'autoDlPackage', value: on });
    },
    SettingUpdateFit(value: string) {
      stored.fitResize.value = value;
    },
    SettingUpdateDxf(on: boolean) {
      // The switch is a boolean, but storage and the dxfParser getter hold a parser version;
      // analytics gets the boolean.
      stored.dxfParser.value = on ? DXF_PARSER_VERSION.NEW : DXF_PARSER_VERSION.OLD;
      gtmSwitch({ name: 'dxfParser', value: on });
    },
    // Takes millimetres whatever unit is shown, so a caller that lets the user type inches has to
    // convert first.
    SettingUpdateDxfPrecision(millimetres: number) {
      stored.dxfPrecision.value = millimetres;
      gtmDxfPrecision({ value: millimetres });
    },
    SettingUpdateLogLevel(level: string) {
      // Choosing the level in use again must not reach the logger of the bridge.
      if (level === stored.logLevel.value) return;
      stored.logLevel.value = level;
      // Without a bridge the level is still stored, and only the switch is left out.
      getBridge()?.logger.switchLevel(level);
    },
    SettingAllowUsageData(on: boolean) {
      // Told before it holds, so that the choice itself is still counted.
      gtmSwitch({ name: 'allowUsageData', value: on });
      stored.allowUsageData.value = on;
    },
  };

  // Prefers the languages that localization reports and falls back to the built-in list when it
  // reports none. The list is replaced as a whole, so calling this again leaves no duplicates.
  function UpdateLangOptions(): void {
    const installed = localization.supportLangs.map(({ lang, label }) => ({ value: lang, label }));
    const builtIn = Object.entries(LANGUAGES).map(([value, label]) => ({ value, label }));
    langOptions.value = installed.length > 0 ? installed : builtIn;
  }

  // The update state is spread last: a name it shared with an entry above would replace that
  // entry, so names must differ across both.
  return {
    langOptions,
    version,
    atStart,
    forceUpdateFirmwareVisible,
    isWritingFirmware,
    showUatPwd,
    ...getters,
    ...actions,
    UpdateLangOptions,
    ...createSoftwareUpdateState(version.value),
  };
});
