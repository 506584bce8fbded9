import { vi } from 'vitest';
import { useOperationStore } from '@/project/history/operation-store';
import { valuesInForce } from '@/protocol/element-parameters';
import { PROCESSING_MODE } from '@/protocol/processing';
import { compareBurns, compareReach, LEAD_LINE_MISSING } from './burnt-as-shown';
import { FEATURES, type Feature } from './features';
import { compareFilm, filmTotals, isAnyCovered } from './printed-as-shown';
import { compareTotals, readBurns, totalsOf } from './read-burns';
import { NotOffered, SomeoneAtWork, type Start } from './someone-at-work';

/** Milliseconds, after which nobody waits any more. */
const PATIENCE = 20_000;

/** Everything that a user sees, and what the machine makes of it. */
interface State {
  /** How the workpiece is worked on: elsewhere other ways of processing are offered. */
  kind: string;
  look: string;
  step: number;
  gcode: string;
  totals: ReturnType<typeof totalsOf>;
  manners: Record<string, string>;
  /** In print, what lies over something hides it: how much is seen then depends on the order. */
  isCovered: boolean;
  faults: string[];
}

const { CURVE_PROCESS, LASER_CYLINDER, RELIEF_PROCESS } = PROCESSING_MODE;
/** Each direction has a speed of its own there. */
const UNEVEN: string[] = [CURVE_PROCESS, LASER_CYLINDER];
const APART: string[] = [...UNEVEN, RELIEF_PROCESS];

/** Machines have widths of the cut of their own, and not all of them fill areas. */
const withoutMachine = (manner: string) => manner.replace(/,"kerf":[^,}]+/, '').replace(/\w+ENGRAVING/, 'ENGRAVING');

type Records = Parameters<typeof compareBurns>[1];

/** How each element is made, but for what its material decides. */
function mannersOf(records: Records, offered: ReadonlySet<string>): Record<string, string> {
  const manners = Object.entries(records).flatMap(([id, record]) => {
    const { processingType, processIgnore } = record;
    const { bitmapMode, enableBreakPoint, common_edge, enableKerf, kerfDistance } = valuesInForce(record);
    const own = { bitmapMode, enableBreakPoint, common_edge, kerf: enableKerf && kerfDistance };
    return offered.has(processingType) ? [[id, JSON.stringify({ processingType, processIgnore, ...own })]] : [];
  });
  return Object.fromEntries(manners) as Record<string, string>;
}

/** Lead lines are left out that would cut into other parts, and the user is told. */
const isExcused = (fault: string, told: string) =>
  fault.endsWith(LEAD_LINE_MISSING) && told.includes('lead_ins_left_out');

/** Tries what the page offers in any order, and asks each time whether all of it still fits together. */
export class Trial {
  private someone!: SomeoneAtWork;
  readonly faults: string[] = [];

  constructor(
    private readonly start: Start,
    /** Found by others already. */
    private readonly isKnown: (fault: string, names: string) => boolean,
  ) {}

  /** After some features, each of the others alone. */
  async run(before: readonly string[], others: readonly string[]): Promise<void> {
    let first = await this.begin(before);
    for (const name of first ? others : []) {
      const told = this.faults.length;
      const isDone = await this.press(name);
      if (isDone) await this.judge([...before, name], first!, FEATURES[name]);
      await this.undoTo(first!.step);
      const isBack = this.someone.look() === first!.look && useOperationStore().stackPointer === first!.step;
      if (isBack) continue;
      // Steps go with the machine that they were made for.
      if (isDone && FEATURES[name].hasHistory !== false && told === this.faults.length)
        this.tell([...before, name], ['undo doesn’t lead back']);
      first = (await this.begin(before))!;
    }
    this.someone.project.close();
  }

  private async begin(names: readonly string[]): Promise<State | undefined> {
    this.someone?.project.close();
    this.someone = await new SomeoneAtWork(this.start).begin();
    const untouched = this.someone.look();
    for (const name of names) if (!(await this.press(name))) return undefined;
    const state = await this.read();
    this.tell(names, state.faults);
    if (names.every(name => FEATURES[name].hasHistory !== false)) {
      await this.undoTo(0);
      if (this.someone.look() !== untouched) this.tell(names, ['undo doesn’t lead back']);
      while (useOperationStore().stackPointer < state.step) await useOperationStore().redo();
      await this.someone.rest();
    }
    return { ...state, look: this.someone.look() };
  }

  /** False where it isn't offered. */
  private async press(name: string): Promise<boolean> {
    vi.advanceTimersByTime(1000);
    const late = new Promise<never>((_, refuse) => setTimeout(() => refuse(new Error(`${name} hangs`)), PATIENCE));
    late.catch(() => {});
    try {
      await Promise.race([FEATURES[name].press(this.someone), late]);
      return true;
    } catch (error) {
      if (error instanceof NotOffered) return false;
      throw error;
    } finally {
      await this.someone.rest();
    }
  }

  private async undoTo(step: number): Promise<void> {
    const history = useOperationStore();
    while (history.stackPointer > step) await history.undo();
    await this.someone.rest();
  }

  private async read(): Promise<State> {
    const { canvas, project } = this.someone;
    const records = project.source.getProcessingData() as Records;
    const { mode } = project.source.getDeviceFormValues() as { mode: string };
    const offered = new Set(project.connector.ext!.getProcessingTypes({ mode }).map(({ value }) => value));
    const { gcode, refusal, told, film } = await project.make();
    const burns = film ? [] : readBurns(gcode);
    const compare = UNEVEN.includes(mode) ? compareReach : compareBurns;
    const isPrinter = project.connector.isTjDevice;
    const differences = isPrinter
      ? compareFilm(canvas, film)
      : compare(canvas, records, burns, type => offered.has(type));
    return {
      kind: isPrinter ? 'print' : APART.includes(mode) ? mode : 'flat',
      look: this.someone.look(),
      step: useOperationStore().stackPointer,
      gcode,
      totals: film ? filmTotals(film) : totalsOf(burns),
      manners: mannersOf(records, offered),
      isCovered: isPrinter && isAnyCovered(canvas),
      faults: refusal
        ? this.faultsOfRefusal(refusal, differences)
        : differences.filter(fault => !isExcused(fault, told)),
    };
  }

  /** Where nothing is seen there is nothing to make. */
  private faultsOfRefusal(refusal: string, differences: readonly string[]): string[] {
    return this.someone.isBeside() || !differences.length ? [] : [refusal];
  }

  /** Compares what there is after a feature with what there was before. */
  private async judge(names: string[], before: State, { makes, isChoice, isOtherMachine }: Feature): Promise<void> {
    const now = await this.read();
    const faults = now.faults.filter(fault => !before.faults.includes(fault));
    if ((await this.someone.project.make()).gcode !== now.gcode) faults.push('the same project is made in two ways');
    const isSameKind = now.kind === before.kind;
    const isWhole = now.gcode && before.gcode && !this.someone.isBeside() && !UNEVEN.includes(now.kind);
    const isCovered = before.isCovered || now.isCovered;
    if (makes && isWhole && isSameKind && !isCovered && !now.faults.length && !before.faults.length)
      faults.push(...compareTotals(now.totals, before.totals, makes));
    const keptOf = (manner: string) => (isOtherMachine ? withoutMachine(manner) : manner);
    for (const [id, manner] of isChoice || !isSameKind ? [] : Object.entries(before.manners))
      if (now.manners[id] && keptOf(now.manners[id]) !== keptOf(manner))
        faults.push(`made as ${now.manners[id]}, not as ${manner}`);
    this.tell(names, faults);
  }

  private tell(names: readonly string[], faults: readonly string[]): void {
    const title = names.join(', ');
    for (const fault of faults) if (!this.isKnown(fault, title)) this.faults.push(`${title}: ${fault}`);
  }
}
