import { cloneDeep } from 'lodash-es';
import { validate } from '@/platform/uuid';
import { MATERIAL_PLAN_TYPE } from '@/protocol/processing';
import type { ProcessingDataSource } from '../processing-data-source';

export interface ChangingValue {
  dataSource: ProcessingDataSource;
  /** What the form shows. */
  values: Record<string, any>;
  key: string;
  /** Others that change with it. */
  effectValues?: Record<string, any>;
}

/** Keys that mean the same whatever the material. */
const PLAIN_KEYS = ['processingType', 'processIgnore', 'processHead'];

/** Of the only selected element. With a material, all its values are meant. */
export function valueOfOne({ dataSource, values, key, effectValues }: ChangingValue): unknown {
  const before = cloneDeep(values);
  const current = dataSource.getProcessDataValues?.() ?? {};
  const effects = Object.fromEntries(Object.keys(effectValues ?? {}).map(name => [name, current[name]]));
  const own = effectValues ? { key, value: current[key], effectValues: effects } : current[key];
  if (PLAIN_KEYS.includes(key)) return own;
  if (current.materialType !== 'customize')
    return {
      key: 'materialType',
      value: { type: materialTypeOf(before, dataSource), data: before },
      effectValues: effects,
    };
  if (key === 'materialType') {
    const { processHead: _head, processingType: _type, ...rest } = before;
    return { key: 'customize', effectValues: rest };
  }
  return key === 'matrixParam' ? { power: current.power, speed: current.speed } : own;
}

function materialTypeOf(before: Record<string, any>, dataSource: ProcessingDataSource): string {
  const { planType, materialType } = before;
  const plans: string[] = [
    ...Object.values(MATERIAL_PLAN_TYPE),
    ...(dataSource.getDisplayCurrentPlanTypeList?.(dataSource.elements?.[0]?.id) ?? []),
  ];
  const isOwnScheme = validate(materialType) || typeof materialType === 'number';
  return plans.includes(planType) && !isOwnScheme ? planType : materialType;
}

/** Of several elements: what they have in common, or a list. */
export function valuesOfEach(dataSource: ProcessingDataSource, key: string): unknown {
  const data = dataSource.getProcessingData?.() ?? {};
  const ids = (dataSource.elements ?? []).map(({ id }) => id);
  if (key !== 'processingType') return ids.map(displayId => ({ displayId, key, value: cloneDeep(data[displayId]) }));
  const entries = ids.map(displayId => ({ displayId, key, value: data[displayId]?.processingType as unknown }));
  const isSame = entries.length > 0 && entries.every(({ value }) => value === entries[0].value);
  return isSame ? entries[0].value : entries;
}
