import { partition } from 'lodash-es';
import { UnionFind } from '@/geometry/overlapping-intervals';
import { SHEET } from './fields';
import type { Contour } from './flatten-path';
import type { Seam, SheetPlan } from './sheet-plan';
import { lengthOf } from './stretches';

/** A line of a plan as it is cut. One that is cut in several pieces is there several times. */
export interface PlannedCut extends Contour {
  line: number;
}

/** What keeps a field from falling out, and what has to be cut before. Both are places in a list of cuts. */
export interface Enclosure {
  outline: number[];
  insides: number[];
}

/** Fields that hang together as long as a line isn't cut. */
const joinFields = (seams: readonly Seam[]): number[][] => {
  const sets = new UnionFind(seams.length);
  const owners = new Map<number, number>();
  seams.forEach(({ left, right }, at) => {
    for (const field of [left, right]) {
      const owner = owners.get(field);
      if (owner === undefined) owners.set(field, at);
      else sets.union(at, owner);
    }
  });
  const joined = new Map<number, number[]>();
  for (const [field, owner] of owners) {
    const fields = joined.get(sets.find(owner));
    if (fields) fields.push(field);
    else joined.set(sets.find(owner), [field]);
  }
  return [...joined.values()];
};

/** An edge in common is cut by whoever comes first: nothing hangs on it for certain. */
const findOwnSeams = (seams: readonly Seam[]): Seam[] => seams.filter(({ count }) => count === 1);

/** Fields that hang on something, since one of them does. */
interface HeldGroup {
  cut: number;
  fields: number[];
  by: number;
}

/** Knows which groups of fields hang on something, and so which cuts may come next. */
class Hold {
  private readonly along = new Map<number, { cut: number; group: number }[]>();
  private readonly isHeld: boolean[][];
  private readonly waits: number[];
  private found: HeldGroup[] = [];

  constructor(private readonly groups: readonly number[][][]) {
    this.isHeld = groups.map(() => []);
    this.waits = groups.map(({ length }) => length);
    groups.forEach((list, cut) =>
      list.forEach((fields, group) => {
        for (const field of fields) {
          const known = this.along.get(field);
          if (known) known.push({ cut, group });
          else this.along.set(field, [{ cut, group }]);
        }
      }),
    );
  }

  add(field: number): void {
    for (const { cut, group } of this.along.get(field) ?? []) {
      if (this.isHeld[cut][group]) continue;
      this.isHeld[cut][group] = true;
      this.waits[cut]--;
      this.found.push({ cut, fields: this.groups[cut][group], by: field });
    }
  }

  /** What hangs on something since the last time. */
  take(): HeldGroup[] {
    const { found } = this;
    this.found = [];
    return found;
  }

  isWhole(cut: number): boolean {
    return !this.waits[cut];
  }

  hasBegun(cut: number): boolean {
    return this.waits[cut] < this.groups[cut].length;
  }

  fieldsOf(cut: number): number[] {
    return this.groups[cut].filter((_, group) => this.isHeld[cut][group]).flat();
  }

  /** Cuts that divide a field from others. */
  beside(field: number): number[] {
    return [...new Set((this.along.get(field) ?? []).map(({ cut }) => cut))];
  }
}

/** What lies beside each cut. Lines of the plan that aren't among them still hold together what they will divide. */
const findSeams = ({ seams, fields }: SheetPlan, cuts: readonly PlannedCut[]): Seam[][] => {
  const isCut = new Set(cuts.map(({ line }) => line));
  const sets = new UnionFind(fields.list.length);
  seams.forEach((own, line) => isCut.has(line) || own.forEach(({ left, right }) => sets.union(left, right)));
  const find = (field: number) => (sets.find(field) === sets.find(SHEET) ? SHEET : sets.find(field));
  return cuts.map(({ line }) => seams[line].map(seam => ({ ...seam, left: find(seam.left), right: find(seam.right) })));
};

/** Where an outline is too narrow for the cut, a line of it stays in the part. */
const findRemains = ({ lines }: SheetPlan, cuts: readonly PlannedCut[]): Enclosure[] => {
  const remains = cuts.flatMap(({ line, closed }, cut) => (lines[line].closed && !closed ? cut : []));
  return remains.map(remain => ({
    outline: cuts.flatMap(({ line, closed }, cut) => (closed && line === cuts[remain].line ? cut : [])),
    insides: [remain],
  }));
};

/**
 * What has to be cut before what, so that nothing is cut in a piece that is loose already. Seen from its end, a job begins
 * with a whole sheet, and each line hangs on those that come after it.
 */
export const findEnclosures = (plan: SheetPlan, cuts: readonly PlannedCut[]): Enclosure[] => {
  const seams = findSeams(plan, cuts);
  const groups = seams.map(joinFields);
  const [firm, loose] = [new Hold(seams.map(list => joinFields(findOwnSeams(list)))), new Hold(groups)];
  const bySize = cuts
    .map((_, cut) => cut)
    .sort((one, other) => lengthOf(cuts[other].points) - lengthOf(cuts[one].points));
  const isDone = groups.map(({ length }) => !length);
  const findWhole = (hold: Hold, held: readonly HeldGroup[]) =>
    [...new Set(held.map(({ cut }) => cut))].filter(cut => !isDone[cut] && hold.isWhole(cut));
  const findLargest = (hold: Hold) => bySize.find(cut => !isDone[cut] && hold.hasBegun(cut)) ?? [];
  /** Of each field that hangs on something, the cuts that free it. */
  const outlines: number[][] = [];
  outlines[SHEET] = [];
  const enclosures = findRemains(plan, cuts);
  for (let fields = [SHEET]; ;) {
    for (const field of fields) {
      firm.add(field);
      loose.add(field);
    }
    const held = firm.take();
    // What hangs on a line that crosses others may hang on these as well.
    const late = held.filter(({ cut, fields }) => isDone[cut] && fields.some(field => !outlines[field]));
    let next = findWhole(firm, held);
    // Lines that cross each other wait for each other.
    if (!next.length && !late.length) next = [findLargest(firm)].flat();
    const found = [...late.flatMap(({ fields }) => fields), ...next.flatMap(cut => firm.fieldsOf(cut))];
    if (!found.length) {
      next = findWhole(loose, loose.take());
      if (!next.length) next = [findLargest(loose)].flat();
      if (!next.length) return enclosures;
      found.push(...next.flatMap(cut => groups[cut].flat()));
    }
    for (const cut of next) isDone[cut] = true;
    fields = [...new Set(found)].filter(field => !outlines[field]);
    for (const field of fields) {
      const [around, insides] = partition(loose.beside(field), cut => isDone[cut]);
      const own = firm.beside(field).filter(cut => isDone[cut]);
      const further = late.flatMap(group => (group.fields.includes(field) ? outlines[group.by] : []));
      outlines[field] = [...new Set([...(own.length ? own : around), ...further])];
      if (insides.length) enclosures.push({ outline: outlines[field], insides });
    }
  }
};
