import { useStorage, type RemovableRef } from '@vueuse/core';
import { isPlainObject } from 'lodash-es';
import { watch } from 'vue';
import { normalizeCurvesQualityValue, type GRAPHICS_CURVES_QUALITY } from '@/protocol/canvas-defaults';
import { createSettingDefaults, SETTING_CACHE_KEYS, type SettingValues } from '@/protocol/settings';
import { getUnitData, UNIT_TYPE } from '@/protocol/units';
import { logger } from './logger';

/** Fresh defaults of all settings, by storage key. */
export function getSettingsDefaultData(): SettingValues {
  return createSettingDefaults(navigator.language || 'en-US');
}

const parseJson = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};

/** Writes and reads values of the default's kind. What is stored but is none of them counts as the default. */
function createSerializer(getDefault: () => unknown) {
  return {
    read: (text: string): unknown => {
      const standard = getDefault();
      if (typeof standard === 'string') return text;
      const value = parseJson(text);
      if (isPlainObject(standard) && isPlainObject(value)) return { ...(standard as object), ...(value as object) };
      return typeof value === typeof standard && !isPlainObject(standard) ? value : standard;
    },
    write: (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value)),
  };
}

/**
 * One setting, kept in page storage and shared with every binding of it in every view.
 * `onChange` runs at once and on each change.
 */
export function useSettingsLocal<Key extends keyof SettingValues>(
  key: Key,
  onChange?: (value: SettingValues[Key], old: SettingValues[Key] | undefined) => void,
): RemovableRef<SettingValues[Key]> {
  const getDefault = () => getSettingsDefaultData()[key];
  const value = useStorage<unknown>(key, getDefault, localStorage, {
    writeDefaults: false,
    serializer: createSerializer(getDefault),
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

const readJson = (key: string): unknown => parseJson(localStorage.getItem(key) ?? 'null');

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
