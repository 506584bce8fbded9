import { lastChangeOf, MAX_PARAMS_NUM, type ParamScheme } from '@/protocol/param-scheme';

interface Sorted {
  added: ParamScheme[];
  /** Newer versions of what is there. */
  replaced: ParamScheme[];
  /** How many found no room. */
  leftOut: number;
}

/** Sorts schemes in among the known ones, of which there may be so many of each type. */
export function sortIn(schemes: readonly ParamScheme[], known: readonly ParamScheme[]): Sorted {
  const knownById = new Map(known.map(scheme => [scheme.id, scheme]));
  const counts = new Map<string, number>();
  const countOf = (type: string) => counts.get(type) ?? 0;
  for (const { processingType } of known) counts.set(processingType, countOf(processingType) + 1);

  const added = new Map<string, ParamScheme>();
  const replaced = new Map<string, ParamScheme>();
  const leftOut = new Set<string>();
  for (const scheme of schemes) {
    const { id, processingType } = scheme;
    const before = knownById.get(id);
    if (before) {
      const updateAt = lastChangeOf(scheme) || Date.now();
      replaced.set(id, { ...scheme, updateAt, ...(before.createdAt && { createdAt: before.createdAt }) });
    } else if (added.has(id)) added.set(id, scheme);
    else if (countOf(processingType) < MAX_PARAMS_NUM) {
      added.set(id, scheme);
      counts.set(processingType, countOf(processingType) + 1);
    } else leftOut.add(id);
  }
  return { added: [...added.values()], replaced: [...replaced.values()], leftOut: leftOut.size };
}
