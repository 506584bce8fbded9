import { cloneDeep, merge } from 'lodash-es';
import type { Values } from '@/project/device-extension';
import type { FormRules } from '@/ui';
import { baseRules } from './base-rules';
import { builtInFields, type FieldSpec } from './built-in-fields';

/** What extensions write in their lists: a built-in field's name, changes of it, or a field of their own. */
export type FieldEntry = string | FieldSpec | null | undefined;

const builtIn = (name?: string): FieldSpec | undefined =>
  name !== undefined && Object.hasOwn(builtInFields, name)
    ? cloneDeep(builtInFields[name as keyof typeof builtInFields])
    : undefined;

/** The field when it shows for these values. */
export function parseField(field: FieldSpec, values: Values): FieldSpec | undefined {
  const { visible = true } = field;
  return (typeof visible === 'function' ? visible(values) : visible) ? field : undefined;
}

function parseBuiltInField(name: string, values: Values): FieldSpec | undefined {
  const field = builtIn(name);
  return field && parseField(field, values);
}

/** Fields written out in full, without those that don't show. */
export function parseFields(list: readonly FieldEntry[], values: Values): FieldSpec[] {
  return list.flatMap((entry): FieldSpec | [] => {
    if (typeof entry === 'string') return parseBuiltInField(entry, values) ?? [];
    if (!entry?.name) return [];
    const own = entry.childs ? { ...entry, childs: parseFields(entry.childs, values) } : entry;
    const field = parseBuiltInField(entry.name, values);
    return field ? merge(field, own) : own;
  });
}

export function parseRules(list: readonly (string | FormRules)[]): FormRules {
  const rules: FormRules = {};
  for (const entry of list)
    if (typeof entry !== 'string') Object.assign(rules, entry);
    else if (Object.hasOwn(baseRules, entry)) rules[entry] = cloneDeep(baseRules[entry]);
  return rules;
}
