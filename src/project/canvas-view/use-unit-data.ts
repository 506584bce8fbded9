import { computed, type ComputedRef } from 'vue';
import { useSettingsLocal } from '@/platform/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { UNIT_TYPE } from '@/protocol/units';
import { useSettingStore } from '../stores/setting-store';
import type { UnitData } from './q-canvas.vue';

/** What a canvas in the page has to know of the user's unit of length. */
export function useUnitData(): ComputedRef<UnitData> {
  const settings = useSettingStore();
  const enableSnapping = useSettingsLocal(SETTING_CACHE_KEYS.SettingEnableSnapping);
  return computed(() => {
    const { current: unit, scale, fractionDigits } = settings.unit;
    const pixelPerUnit = unit === UNIT_TYPE.MM ? 1 : 1 / scale;
    return { unit, pixelPerUnit, fractionDigits, enableSnapping: enableSnapping.value };
  });
}
