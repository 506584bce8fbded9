import type { Material } from '@/protocol/materials';

/** As old as can be: the service sends the whole record, however new this one says that it is. */
export const WHOLE_RECORD = { updatedAt: 1, matrixUpdatedAt: 1 };

const ageOf = ({ updatedAt }: Material) => Number(updatedAt ?? 0);

/** Ids are numbers, also where a file writes them as texts: "7" must not stand beside 7. */
const isSame = (one: Material, other: Material) => one.id === other.id || Number(one.id) === Number(other.id);

/**
 * Puts records in front, each before the one that came before it. Of two copies of a material the later one stays; but
 * what comes in a file changes no material that is known, whatever its date says: other projects are burnt with it. One
 * that isn't known yet joins without its date, so that the maker's own record takes its place as soon as that comes.
 */
export function putInFront(known: readonly Material[], given: readonly Material[], isFromFile = false) {
  const materials = [...known];
  /** Those that are new, or not older than what was there. */
  const taken: Material[] = [];
  for (const record of given) {
    const index = materials.findIndex(own => isSame(own, record));
    const [own] = index < 0 ? [] : materials.splice(index, 1);
    const isTaken = !own || (!isFromFile && ageOf(record) >= ageOf(own));
    const latest = !isTaken ? own : isFromFile ? { ...record, ...WHOLE_RECORD } : record;
    materials.unshift(latest);
    if (isTaken) taken.push(latest);
  }
  return { materials, taken };
}

/** Puts newer records in their places and unknown ones at the end. */
export function bringUpToDate(known: readonly Material[], given: readonly Material[]): Material[] {
  const byId = new Map(known.map(material => [material.id, material]));
  for (const record of given) {
    const own = byId.get(record.id);
    if (!own || ageOf(record) > ageOf(own)) byId.set(record.id, record);
  }
  return [...byId.values()];
}

/** Those with this id come first; the others keep their order. */
export function moveToFront(materials: readonly Material[], id: unknown): Material[] {
  const isIt = (material: Material) => material.id === id;
  return [...materials.filter(isIt), ...materials.filter(material => !isIt(material))];
}
