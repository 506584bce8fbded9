import { OFFICIAL_MATERIAL_CHANNEL, type Material } from '@/protocol/materials';
import { MATERIAL_PLAN_TYPE, MaterialType } from '@/protocol/processing';
import type { ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import { translate } from '@/texts';

/** One set of parameters that a material recommends. */
export interface Plan {
  id: string | number;
  label?: string;
  data: Values;
  /** The material's own plan, in the maker's words. */
  isPlanType: boolean;
}

const LABELS: Record<string, string> = {
  max: 'v2_5.maximum',
  standard: 'device.material.planType.standard',
  smaller: 'device.material.planType.smaller',
  large: 'device.material.planType.large',
  blue: 'device.material.planType.blue',
  red: 'device.material.planType.red',
  red_fiber: 'device.material.planType.red_fiber',
  official: 'device.material.planType.official',
};
const FIBRE_LASER = 'KM540';

export const isOfficialMaterial = (material?: Material): boolean => material?.channel === OFFICIAL_MATERIAL_CHANNEL;

/** The names that stand for a material's own recommendations. */
export const planTypesOf = (type?: ProcessingTypeDescriptor): string[] => [
  ...Object.values(MATERIAL_PLAN_TYPE),
  ...(type?.planType ?? []),
];

export function plansOf(
  material: Material | undefined,
  type: ProcessingTypeDescriptor | undefined,
  current: Values,
): Plan[] {
  const rows = (type && (material?.processingData?.[type.value] as Values[] | undefined)) ?? [];
  if (rows.length === 0 || current.planType === null) return [];
  const isOfficial = isOfficialMaterial(material);
  const toPlan = ({ planTypeLabel, ...data }: Values): Plan => ({
    data,
    isPlanType: isOfficial,
    id: isOfficial ? data.planType : data.id,
    label: planTypeLabel ?? data.name,
  });
  const shown = type?.filterPlanType ? type.filterPlanType(rows, current, translate) : rows;
  return shown.map(toPlan);
}

export function planLabel({ label, data }: Plan, productID?: string): string {
  if (data.name) return typeof data.name === 'string' ? translate(data.name) : '';
  const plan: string = productID === FIBRE_LASER && data.planType === 'red' ? 'red_fiber' : data.planType;
  const key = label ?? LABELS[plan];
  return key ? translate(key) : '';
}

/** What the field of the settings shows as chosen. */
export const chosenSettings = (materialType?: unknown, planType?: unknown): unknown =>
  materialType === MaterialType.OFFICIAL ? planType : materialType;
