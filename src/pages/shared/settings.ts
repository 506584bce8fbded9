import { useStorage, type RemovableRef } from '@vueuse/core';
import { watch } from 'vue';
import { normalizeCurvesQualityValue, type GRAPHICS_CURVES_QUALITY } from '@/protocol/canvas-defaults';
import { createSettingDefaults, SETTING_CACHE_KEYS, type SettingValues } from '@/protocol/settings';
import { getUnitData, UNIT_TYPE } from '@/protocol/units';
import { logger } from './logger';

/** Fresh defaults of all settings, by storage key. */
export function getSettingsDefaultData(): SettingValues {
  return createSettingDefaults(navigator.language || 'en-US');
}

/**
 * One setting, kept in page storage and shared with every binding of it in every view.
 * `onChange` runs at once and on each change.
 */
export function useSettingsLocal<Key extends keyof SettingValues>(
  key: Key,
  onChange?: (value: SettingValues[Key], old: SettingValues[Key] | undefined) => void,
): RemovableRef<SettingValues[Key]> {
  const value = useStorage(key, getSettingsDefaultData()[key], localStorage, {
    writeDefaults: false,
    onError: error => logger.error('=> setting', key, error),
  }) as RemovableRef<SettingValues[Key]>;
  if (onChange)
    watch(value, (now, old) => onChange(now, old as SettingValues[Key] | undefined), { immediate: true, deep: true });
  return value;
}

/** The stored curve quality; an unknown one is put right in storage too. */
export function getGraphicsCurvesQualityStorage(): RemovableRef<GRAPHICS_CURVES_QUALITY> {
  const quality = useSettingsLocal(SETTING_CACHE_KEYS.SettingGraphicsCurvesQuality);
  const known = normalizeCurvesQualityValue(quality.value);
  if (quality.value !== known) quality.value = known;
  return quality as RemovableRef<GRAPHICS_CURVES_QUALITY>;
}

const readJson = (key: string): unknown => {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null');
  } catch {
    return null;
  }
};

/** A value of page storage; null, and a line in the log, when it can't be read. */
export function getJsonFromLocalStorage<Value = any>(key: string): Value | null {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') as Value | null;
  } catch (error) {
    logger.error('=> getJsonFromLocalStorage', key, error);
    return null;
  }
}

export function getHitAreaEnabled(fallback = false): boolean {
  const value = readJson(SETTING_CACHE_KEYS.SettingFitArea);
  return value === null ? fallback : Boolean(value);
}

/** The remembered choice to fit imported pictures, null for none. */
export function getImageFitSize(): boolean | null {
  const value = readJson(SETTING_CACHE_KEYS.SettingFitResize);
  return typeof value === 'boolean' ? value : null;
}

export function getCacheUnit(): string {
  return localStorage.getItem(SETTING_CACHE_KEYS.SettingUnit) || UNIT_TYPE.MM;
}

/** The unit record a page starts with. */
export const DEF_UNIT_DATA = {
  scale: 2,
  current: UNIT_TYPE.MM as UNIT_TYPE,
  fractionDigits: 2,
  step: 1,
  ...(typeof localStorage === 'undefined' ? undefined : getUnitData(getCacheUnit())),
};
