import { t, translate } from '@/texts';
import type { Values } from '@/project/device-extension';
import type { FieldSpec } from '../fields/built-in-fields';

/** "(mm)" stands behind labels, "mm" behind values. */
export const unitOf = ({ unitExtra }: FieldSpec): string =>
  typeof unitExtra === 'string' ? unitExtra.replace(/[()]/g, '') : '';

export function shownValue(field: FieldSpec, values: Values): string {
  const value: unknown = values[field.name ?? ''];
  if (value === null) return t('common.input-multi-state');
  if (field.widget === 'select') {
    const options = (field.widgetAttrs?.options ?? []) as { value: unknown; label: string }[];
    const option = options.find(candidate => candidate.value === value);
    return option ? translate(option.label) : '';
  }
  if (Array.isArray(value)) return [...(value as number[])].sort((a, b) => a - b).join(' - ');
  return value === undefined ? '' : String(value);
}
