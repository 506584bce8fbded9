import { groupBy, partition, sortBy, uniq } from 'lodash-es';
import { UnionFind } from '@/geometry/union-find';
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
      sets.union(at, owners.get(field) ?? at);
      owners.set(field, at);
    }
  });
  const joined = groupBy([...owners], ([, owner]) => sets.find(owner));
  return Object.values(joined).map(list => list.map(([field]) => field));
};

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
    return uniq(this.along.get(field)?.map(({ cut }) => cut));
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
 * A job, seen from its end: it begins with a whole sheet, and cuts are taken back one after the other. Each hangs on those
 * that come after it.
 */
class TakingBack {
  readonly enclosures: Enclosure[] = [];
  /** An edge in common is cut by whoever comes first, so it counts only where nothing else holds. */
  private readonly firm: Hold;
  private readonly loose: Hold;
  private readonly longestFirst: number[];
  private readonly isBack: boolean[];
  /** Of each field that hangs on something, the cuts that free it. */
  private readonly outlines: number[][] = [];

  constructor(seams: readonly (readonly Seam[])[], cuts: readonly PlannedCut[]) {
    this.firm = new Hold(seams.map(list => joinFields(list.filter(({ count }) => count === 1))));
    this.loose = new Hold(seams.map(joinFields));
    this.longestFirst = sortBy([...cuts.keys()], cut => -lengthOf(cuts[cut].points));
    this.isBack = cuts.map(() => false);
  }

  run(): void {
    this.outlines[SHEET] = [];
    for (let fields: number[] | undefined = [SHEET]; fields;) fields = this.goOn(fields);
  }

  /** From fields that hang on something now to those that do next. Nothing once all cuts are taken back. */
  private goOn(fields: readonly number[]): number[] | undefined {
    const { firm, loose, outlines } = this;
    for (const hold of [firm, loose]) fields.forEach(field => hold.add(field));
    const held = firm.take();
    // What hangs on a line that crosses others may hang on these as well.
    const late = held.filter(group => this.isBack[group.cut] && group.fields.some(field => !outlines[field]));
    let [hold, next] = [firm, late.length ? this.findWhole(firm, held) : this.findNext(firm, held)];
    if (!next.length && !late.length) [hold, next] = [loose, this.findNext(loose, loose.take())];
    if (!next.length && !late.length) return undefined;
    for (const cut of next) this.isBack[cut] = true;
    const found = [...late.flatMap(group => group.fields), ...next.flatMap(cut => hold.fieldsOf(cut))];
    const reached = uniq(found).filter(field => !outlines[field]);
    for (const field of reached) this.enclose(field, late);
    return reached;
  }

  private findWhole(hold: Hold, held: readonly HeldGroup[]): number[] {
    return uniq(held.map(({ cut }) => cut)).filter(cut => !this.isBack[cut] && hold.isWhole(cut));
  }

  private findNext(hold: Hold, held: readonly HeldGroup[]): number[] {
    const whole = this.findWhole(hold, held);
    if (whole.length) return whole;
    // Lines that cross each other wait for each other.
    const longest = this.longestFirst.find(cut => !this.isBack[cut] && hold.hasBegun(cut));
    return longest === undefined ? [] : [longest];
  }

  /** What is taken back already frees the field; all else in it has to be cut before. */
  private enclose(field: number, late: readonly HeldGroup[]): void {
    const { firm, loose, isBack, outlines } = this;
    const [around, insides] = partition(loose.beside(field), cut => isBack[cut]);
    const own = firm.beside(field).filter(cut => isBack[cut]);
    const further = late.flatMap(({ fields, by }) => (fields.includes(field) ? outlines[by] : []));
    outlines[field] = uniq([...(own.length ? own : around), ...further]);
    if (insides.length) this.enclosures.push({ outline: outlines[field], insides });
  }
}

/** What has to be cut before what, so that nothing is cut in a piece that is loose already. */
export const findEnclosures = (plan: SheetPlan, cuts: readonly PlannedCut[]): Enclosure[] => {
  const takingBack = new TakingBack(findSeams(plan, cuts), cuts);
  takingBack.run();
  return [...findRemains(plan, cuts), ...takingBack.enclosures];
};
