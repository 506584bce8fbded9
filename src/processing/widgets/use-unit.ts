/*
 * Holds one length as a millimetre ref from which the centimetre, inch and displayed values are
 * computed, so writing to that ref moves them all.
 */
import { computed, ref } from 'vue';
import { getUnitData, UNIT_TYPE } from '@/protocol/units';
import { useSettingStore } from '@/project/stores/setting-store';

const INCH = getUnitData(UNIT_TYPE.IN).scale;
/**
 * Millimetres in one of each unit: showing divides by the factor and entering multiplies, so 25 mm
 * shows as 2.5 in cm.
 */
const IN_MM: Record<string, number> = { mm: 1, cm: 10, in: 1 / INCH };

/** A length in all units at once, shown in the user's. */
export function useUnit(millimetres: number) {
  const settings = useSettingStore();
  const mm = ref(millimetres);
  const unit = computed(() => settings.unit?.current ?? UNIT_TYPE.MM);
  const cm = computed(() => mm.value / 10);
  const inch = computed(() => mm.value * INCH);
  return {
    mm,
    cm,
    inch,
    unit,
    scale: computed(() => settings.unit?.scale ?? 1),
    digits: computed(() => settings.unit?.fractionDigits ?? 2),
    displayValue: computed(() => mm.value / (IN_MM[unit.value] ?? 1)),
    updateDisplayValue(value: number, from: string = unit.value): void {
      // A unit without a factor leaves the length as it was.
      if (Object.hasOwn(IN_MM, from)) mm.value = value * IN_MM[from];
    },
  };
}
