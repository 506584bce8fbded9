import { computed } from 'vue';
import { MaterialType } from '@/protocol/processing';
import { neighbours } from '@/project/neighbours';
import { useProcessingParamStore } from '@/project/stores/processing-param-store';
import type { ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import { t } from '@/texts';
import { machine } from '../machine';
import type { SchemeOption } from './option-item.vue';
import { isOfficialMaterial, planLabel, plansOf, planTypesOf } from './plans';

/** The way of processing that settings are chosen for. */
export interface SettingsRequest {
  processingType?: string;
  processingTypeList?: ProcessingTypeDescriptor[];
  material?: number;
  mode?: string;
  planType?: string | null;
  elementValues?: Values;
  /** Behind all others. */
  options?: SchemeOption[];
}

/** Where the parameters of elements can come from: the user, the material, or a set that was saved. */
export function useSettingsOptions(request: SettingsRequest) {
  const schemes = useProcessingParamStore();
  const type = computed(() => request.processingTypeList?.find(({ value }) => value === request.processingType));
  const material = computed(() => neighbours.materials.materialList?.find(({ id }) => id === request.material));
  const isOfficial = computed(() => isOfficialMaterial(material.value));
  const plans = computed(() => {
    const { mode, elementValues, planType } = request;
    return plansOf(material.value, type.value, { mode, ...elementValues, planType });
  });
  const localSchemes = computed(() =>
    schemes.paramSchemeList.filter(
      ({ processingType, associationDevice }) =>
        processingType === request.processingType &&
        (associationDevice as string[] | undefined)?.includes(machine.ext?.id ?? ''),
    ),
  );

  const options = computed<SchemeOption[]>(() => {
    const custom = { label: t('device.parameter_panel.user_defined'), value: MaterialType.CUSTOMIZE };
    const recommended = plans.value.map(plan => ({
      label: planLabel(plan, machine.ext?.config.productID),
      value: plan.id,
      isPlanType: plan.isPlanType,
      isRecommended: true,
    }));
    const saved = localSchemes.value.map(scheme => ({
      ...scheme,
      label: scheme.name ?? '',
      value: scheme.id,
      isCloud: Boolean(scheme.associationId),
    }));
    const first = isOfficial.value ? [...recommended, custom] : [custom, ...recommended];
    return [...first, ...saved, ...(request.options ?? [])];
  });

  /** The values that are kept under this name; nothing for the user's own. */
  function valuesOf(id: unknown): Values | undefined {
    const isMeant = (entry: { id: unknown }) => entry.id === id;
    return plans.value.find(isMeant)?.data ?? (localSchemes.value.find(isMeant)?.data as Values | undefined);
  }

  return { isOfficial, planTypes: computed(() => planTypesOf(type.value)), options, valuesOf };
}
