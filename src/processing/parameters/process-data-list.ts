import { isEqual } from 'lodash-es';
import { activeBlockOf, type ElementParameters } from '@/protocol/element-parameters';
import { MaterialType } from '@/protocol/processing';
import type { ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import { shownValuesOf, type ElementDefaults } from './records';

/** Elements of a canvas that are processed alike. */
export interface ProcessDataGroup {
  keyPath: string;
  isDefaultValue: boolean;
  keyParameter: ProcessingTypeDescriptor['keyParameter'];
  processingTypeLabel: string;
  displayIds: string[];
  value: Values;
  workHead: NonNullable<ProcessingTypeDescriptor['workHead']>;
  /** The machine can do this in the canvas's mode. */
  isSupportProcess: boolean;
  mode: string;
  omitFields: string[];
  afterOmitValue: Values;
}

type OmitFields = NonNullable<ProcessingTypeDescriptor['omitFields']>;

export const filterOmitFields = (names: readonly string[], values: Values): Values =>
  Object.fromEntries(Object.entries(values).filter(([name]) => !names.includes(name)));

/** Fields that make no difference for these values. */
export function parseProcessingOmitFields(values: Values, fields: OmitFields, deviceValues: Values): string[] {
  const always = ['value', 'actionType', 'label'];
  if (values.materialType !== MaterialType.OFFICIAL) always.push('planType');
  const elementValues = filterOmitFields(always, values);
  return [
    ...always,
    ...fields.flatMap(field => (typeof field === 'function' ? field({ elementValues, deviceValues }) : field)),
  ];
}

/** Every single value, however deep it lies. */
export function deepValuesIterator(values: unknown): unknown[] {
  if (values === null || typeof values !== 'object') return [values ?? ''];
  return Object.values(values).flatMap(deepValuesIterator);
}

/** What still lacks settings first; what is left out or can't be processed last. */
const rankOf = ({ isSupportProcess, value, isDefaultValue }: ProcessDataGroup) => {
  if (!isSupportProcess) return 3;
  if (value.processIgnore) return 2;
  return isDefaultValue ? 0 : 1;
};

export function groupByParameters(
  displays: Record<string, ElementParameters>,
  ids: readonly string[],
  machine: { types: ProcessingTypeDescriptor[]; defaults: ElementDefaults; deviceValues: Values },
): ProcessDataGroup[] {
  const { defaults, deviceValues } = machine;
  const types = new Map(machine.types.map(type => [type.value, type]));
  const groups = new Map<string, ProcessDataGroup>();
  for (const id of ids) {
    const element = displays[id];
    if (!element) continue;
    const { processingType } = element;
    const value = shownValuesOf(element);
    const type = types.get(processingType);
    const omitFields = parseProcessingOmitFields(value, type?.omitFields ?? [], deviceValues);
    const afterOmitValue = filterOmitFields(omitFields, value);
    const keyPath = deepValuesIterator(afterOmitValue).join('-');
    const known = groups.get(keyPath);
    if (known) known.displayIds.push(id);
    else
      groups.set(keyPath, {
        keyPath,
        value,
        omitFields,
        afterOmitValue,
        // A material may recommend just what everything begins with.
        isDefaultValue:
          value.materialType !== MaterialType.OFFICIAL &&
          isEqual(activeBlockOf(element.data[processingType]), defaults[processingType]),
        keyParameter: type?.keyParameter,
        processingTypeLabel: type?.label ?? '',
        displayIds: [id],
        workHead: type?.workHead ?? [],
        isSupportProcess: Boolean(type?.modes?.includes(deviceValues.mode)),
        mode: deviceValues.mode,
      });
  }
  return [...groups.values()].sort((one, other) => rankOf(one) - rankOf(other));
}
