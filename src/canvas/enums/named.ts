export type Value<T> = T[keyof T];

/** Members whose values equal their names. */
export function named<const Name extends string>(...names: Name[]): { readonly [K in Name]: K } {
  return Object.fromEntries(names.map(name => [name, name])) as { [K in Name]: K };
}
