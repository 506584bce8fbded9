/*
 * Merges the attributes of several objects into one flat form model, and tells apart the
 * attributes in which they differ. Keys such as 'style.fontSize' are whole names in the result,
 * not nested objects.
 */
import { get, isEqual } from 'lodash-es';
import { toRaw } from 'vue';

/** The fields of the text panel's form. */
export const TextAttrsPaths = [
  'text',
  'style.fontSize',
  'style.fontSource',
  'style.fontFamily',
  'style.fontSubfamily',
  'style.letterSpacing',
  'style.leading',
  'style.align',
  'style.isUppercase',
  'style.isWeld',
];

export const DEFAULT_TEXT_ATTRIBUTES: Record<string, unknown> = {
  text: '',
  'style.fontSize': 0,
  'style.fontSource': '',
  'style.fontFamily': '',
  'style.fontSubfamily': '',
  'style.letterSpacing': 0,
  'style.leading': 0,
  'style.align': '',
  'style.isUppercase': false,
  'style.isWeld': false,
};

export type AttributePaths<T> = string[] | Record<string, string | ((object: T) => unknown)>;

export interface MergedAttributes {
  attrs: Record<string, unknown>;
  /** Names of the attributes in which the objects differ. */
  multiplePaths: string[];
  /** Their differing values. */
  multipleAttrs: Record<string, unknown[]>;
}

/** One form model for several selected objects; where they differ it has the default value. */
export function mergeMultiObjAttrs<T extends object>(
  objects: T[],
  { paths, defaultValue = {} }: { paths: AttributePaths<T>; defaultValue?: Record<string, unknown> },
): MergedAttributes {
  // A list of paths becomes a record in which each path is its own name, so both forms are read
  // alike below.
  const readers = Array.isArray(paths) ? Object.fromEntries(paths.map(path => [path, path])) : paths;
  const merged: MergedAttributes = { attrs: {}, multiplePaths: [], multipleAttrs: {} };
  for (const [name, reader] of Object.entries(readers)) {
    const values: unknown[] = [];
    for (const object of objects) {
      const value = toRaw(typeof reader === 'function' ? reader(object) : get(object, reader));
      // Compares by content and keeps the order of first appearance: 12, 14, 12 gives [12, 14].
      if (!values.some(known => isEqual(known, value))) values.push(value);
    }
    if (values.length > 1) {
      merged.multiplePaths.push(name);
      merged.multipleAttrs[name] = values;
    }
    // The default also fills in for a shared null or undefined and when there are no objects; a
    // shared 0, false or '' is kept.
    merged.attrs[name] = (values.length === 1 ? values[0] : undefined) ?? defaultValue[name];
  }
  return merged;
}
