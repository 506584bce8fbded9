import type { Values } from '@/project/device-extension';
import type { FieldSpec } from '../fields/built-in-fields';
import { rememberFolding } from '../fields/collapsable';
import { parseFields, type FieldEntry } from '../fields/parse-fields';

export interface FormGroups {
  /** The switch that leaves the elements out. */
  ignore: FieldSpec[];
  /** How they are processed, and where the values come from. */
  type: FieldSpec[];
  other: FieldSpec[];
}

const TYPE_FIELDS = ['processingType', 'materialType'];
const nameOf = (entry: FieldEntry) => (typeof entry === 'string' ? entry : entry?.name);
const intersect = (lists: FieldEntry[][]): FieldEntry[] =>
  (lists[0] ?? []).filter(entry => lists.every(list => list.includes(entry)));

/** The fields that fit all selected elements, in three groups. */
export function buildFormGroups(request: {
  /** Of the selected elements, each once. */
  processingTypes: string[];
  fieldsMap: Record<string, FieldEntry[]>;
  /** By processing type. */
  typeFields?: Record<string, string[]>;
  values: Values;
  customise: (field: FieldSpec) => FieldSpec;
}): FormGroups {
  const { processingTypes, fieldsMap, typeFields, values, customise } = request;
  const lists = processingTypes.map(type => (fieldsMap[type] ?? []).filter(Boolean));
  const commonTypes = intersect(
    lists.map((list, index) =>
      (typeFields?.[processingTypes[index]] ?? TYPE_FIELDS).flatMap(
        name => list.find(entry => nameOf(entry) === name) ?? [],
      ),
    ),
  );
  // Parameters of different ways of processing have nothing in common but their names.
  const entries = lists.length === 1 ? lists[0] : ['processIgnore', ...commonTypes];
  let fields = parseFields(entries, values);
  // What follows a choice depends on it: where elements differ in one, only that is offered.
  const mixedAt = commonTypes.slice(0, -1).findIndex(entry => values[nameOf(entry) ?? ''] === null);
  if (mixedAt >= 0) fields = fields.slice(0, mixedAt + 2);

  const decorate = (field: FieldSpec): FieldSpec => {
    const multiState = field.name !== undefined && values[field.name] === null;
    const own = customise({ ...field, multiState });
    return {
      ...own,
      class: [own.class, multiState && 'multiple-values'].filter(Boolean).join(' ') || undefined,
      childs: own.childs?.map(decorate),
    };
  };
  const [ignore, ...rest] = fields.map(decorate);
  const typeNames = commonTypes.map(nameOf);
  return {
    ignore: ignore ? [ignore] : [],
    type: rest.filter(({ name }) => typeNames.includes(name)),
    other: rememberFolding(rest.filter(({ name }) => !typeNames.includes(name))),
  };
}
