import { partition, sortBy } from 'lodash-es';
import { digestOf } from './contents';
import { hasFile, type BatchRow, type BatchTable } from './table';

/** By variable: the text, or the id of the file. */
export type RowContents = Record<string, string>;

/** What a job makes, or has made. Without an id, the piece isn't wanted. */
export interface RowJob {
  id: string;
  isFinished: boolean;
  made?: RowContents;
  /** The computer that makes it. */
  by?: string;
}
export type Piece = RowJob & { made: RowContents };

/** One order: its list, and who has got a piece, the newest first. */
export interface Series {
  list: readonly RowContents[];
  pieces: readonly Piece[];
}

export interface StoredLedger {
  /** The present order first. */
  series: readonly Series[];
  /** With them nobody has to read hundreds of photos to open a project. */
  meanings: Readonly<Record<string, string>>;
}
const MOST_FORMER_SERIES = 10;

/** Phones and programs write the same name with other characters between the letters, and none of them shows. */
const plainText = (text: string): string =>
  text
    .normalize('NFC')
    .replaceAll(/\p{Cf}/gu, '')
    .replaceAll(/[^\S\n]+/g, ' ');

/** Whatever becomes of the template's own pictures and drawings, pieces that have them are as the row wants them. */
export const contentsOf = ({ data }: BatchRow): RowContents =>
  Object.fromEntries(
    data.map(({ varID, type, value, isOwn }) => {
      const file = isOwn ? '' : value;
      return [varID, hasFile(type) ? file : plainText(value)];
    }),
  );

const listOf = (table: BatchTable): string => [...table.values()][0]?.list ?? '';

/** By the variable's name: the text, or the digest of the file. */
type Shown = ReadonlyMap<string, string>;

/** What variables have come or gone since doesn't matter, but those of one that was exchanged for another one do. */
function areSame(one: Shown, other: Shown): boolean {
  const common = [...one.keys()].filter(name => other.has(name));
  const isPart = common.length > 0 && common.length === Math.min(one.size, other.size);
  return isPart && common.every(name => one.get(name) === other.get(name));
}

/** Of a row that was completed since: one of the two may lack what the other one has. */
function areAlike(one: Shown, other: Shown): boolean {
  const filled = [...one].filter(([name, value]) => value && other.get(name));
  return filled.length > 0 && filled.every(([name, value]) => value === other.get(name));
}

/** Knows who has got a piece: by what pieces show, so that rows may be mended, sorted, read anew and taken back. */
export class Ledger {
  /** By list. Those of one order share theirs. */
  #series = new Map<string, Series>([['', { list: [], pieces: [] }]]);
  /**
   * By id: the name of a variable, whose element may be drawn anew, and the digest of a file, since the same photo may be in
   * several.
   */
  #meanings = new Map<string, string>();

  get #all(): Series[] {
    return [...new Set(this.#series.values())].reverse();
  }
  get pieces(): Piece[] {
    return this.#all.flatMap(({ pieces }) => pieces);
  }
  #seriesOf(table: BatchTable): Series {
    return this.#series.get(listOf(table))!;
  }

  // ---- rows and their pieces

  #rowsOf(table: BatchTable): RowContents[] {
    for (const { data } of table.values()) for (const { varID, name } of data) this.#meanings.set(varID, name);
    return [...table.values()].map(contentsOf);
  }
  readonly #show = (row: RowContents): Shown => {
    const shown = new Map<string, string>();
    for (const [id, value] of Object.entries(row)) {
      const name = this.#meanings.get(id) ?? id;
      shown.set(shown.has(name) ? id : name, this.#meanings.get(value) ?? value);
    }
    return shown;
  };

  /** Each piece belongs to one row that shows the same, whichever that is; those that are made are given away first. */
  #share<Made extends Partial<Piece>>(
    rows: readonly RowContents[],
    pieces: readonly Made[],
    fit = areSame,
  ): (Made | undefined)[] {
    const left = sortBy(pieces, [piece => !piece.isFinished, piece => !piece.id]).map(piece => ({
      piece,
      shown: this.#show(piece.made ?? {}),
    }));
    return rows.map(row => {
      const shown = this.#show(row);
      const at = left.findIndex(other => fit(other.shown, shown));
      return at < 0 ? undefined : left.splice(at, 1)[0].piece;
    });
  }
  #countSame(rows: readonly RowContents[], list: readonly RowContents[]): number {
    const all = list.map(made => ({ made }));
    const same = this.#share(rows, all);
    const changed = rows.filter((_, at) => !same[at]);
    const left = all.filter(one => !same.includes(one));
    return [...same, ...this.#share(changed, left, areAlike)].filter(Boolean).length;
  }
  /** The job of each row, in their order. */
  jobsOf(table: BatchTable): (Piece | undefined)[] {
    return this.#share(this.#rowsOf(table), this.#seriesOf(table).pieces);
  }

  /** A job gets on its way, or a piece isn't wanted, or wanted after all. */
  note(table: BatchTable, job: Piece): void {
    const series = this.#seriesOf(table);
    const shown = this.#show(job.made);
    const passed = series.pieces.find(({ id, made }) => !id && areSame(this.#show(made), shown));
    if (job.id || job.isFinished) series.pieces = [job, ...series.pieces];
    else series.pieces = series.pieces.filter(piece => piece !== passed);
  }
  /** Tells whether it is one of these. */
  finish(jobId: string): boolean {
    const isMeant = ({ id, isFinished }: Piece) => id === jobId && !isFinished;
    const meant = this.#all.filter(({ pieces }) => pieces.some(isMeant));
    for (const series of meant)
      series.pieces = series.pieces.map(piece => (isMeant(piece) ? { ...piece, isFinished: true } : piece));
    return meant.length > 0;
  }
  /**
   * Somebody else has changed the project while these were made, and knew nothing of them. Each order is found again by
   * its list.
   */
  join(table: BatchTable, { series, meanings }: StoredLedger): void {
    this.#meanings = new Map([...Object.entries(meanings), ...this.#meanings]);
    const own = this.#seriesOf(table);
    own.list = this.#rowsOf(table);
    for (const { list, pieces } of series) {
      for (const { id, isFinished } of pieces) if (isFinished) this.finish(id);
      const known = new Set(this.pieces.map(({ id }) => id));
      const missing = pieces.filter(({ id }) => !known.has(id));
      const same = [own, ...this.#all].find(one => this.#countSame(one.list, list) * 2 >= list.length);
      if (same) same.pieces = [...missing, ...same.pieces];
      else this.#series.set(crypto.randomUUID(), { list, pieces: missing });
    }
  }
  /**
   * Another computer has noted pieces, too. What was noted here since both knew the same counts as it is here, and all else
   * as it is there. `isNew` tells that of a job; whether this ledger has it decides where nobody knows.
   */
  merge(table: BatchTable, { series, meanings }: StoredLedger, isNew: (id: string, isHere: boolean) => boolean): void {
    this.#meanings = new Map([...Object.entries(meanings), ...this.#meanings]);
    const own = this.#seriesOf(table);
    own.list = this.#rowsOf(table);
    const left = [...series];
    for (const one of new Set([own, ...this.#all])) {
      const at = left.findIndex(({ list }) => this.#countSame(one.list, list) * 2 >= list.length);
      const there = at < 0 ? [] : left.splice(at, 1)[0].pieces;
      const here = new Set(one.pieces.map(({ id }) => id));
      const [known, come] = partition(
        there.filter(({ id }) => !isNew(id, here.has(id))),
        ({ id }) => here.has(id),
      );
      const mine = one.pieces.filter(({ id }) => isNew(id, true));
      // Who was second with a row gives way.
      const all = [...come, ...mine, ...known];
      const jobs = new Set(this.#share(one.list, all));
      one.pieces = all.filter(piece => piece.isFinished || !mine.includes(piece) || jobs.has(piece));
    }
    for (const one of left) this.#series.set(crypto.randomUUID(), { ...one });
  }
  /** All pieces once more. Gives the function that takes that back: what has been made since stays made. */
  restart(table: BatchTable): () => void {
    const series = this.#seriesOf(table);
    const { pieces: before } = series;
    series.pieces = [];
    return () => (series.pieces = [...series.pieces, ...before]);
  }

  // ---- lists

  /** A list that was read or pasted, marked as one. Until it's compared, it counts as a mended one. */
  add(before: BatchTable, table: BatchTable): BatchTable {
    const list = crypto.randomUUID();
    this.#series.set(list, this.#seriesOf(before));
    return new Map([...table].map(([id, row]) => [id, { ...row, list }]));
  }

  /**
   * A list that shares less than half of its rows with the new one was another order, and so was one that is complete and
   * much shorter: somebody has tried the design. A complete one begins anew.
   */
  async compare(before: BatchTable, table: BatchTable): Promise<void> {
    // One after another: together their photos may be large.
    for (const row of [...before.values(), ...table.values()]) await this.learnFiles(row);
    const made = this.jobsOf(before);
    // Only the rest was pasted.
    if ([...before].some(([id, { data }], at) => made[at]?.isFinished && table.get(id)?.data === data)) return;
    const own = this.#seriesOf(before);
    own.list = this.#rowsOf(before);
    const rows = this.#rowsOf(table);
    const isMade = (list: readonly RowContents[], { pieces }: Series) =>
      this.#share(list, pieces).every(piece => piece?.isFinished);
    const isSameOrder = (series: Series) => {
      const same = this.#countSame(rows, series.list);
      return same * 2 >= (isMade(series.list, series) ? Math.max(series.list.length, rows.length) : series.list.length);
    };
    const former = [own, ...this.#all].find(isSameOrder);
    const goesOn = former && !(isMade(former.list, former) && isMade(rows, former));
    this.#series.set(listOf(table), goesOn ? former : { list: rows, pieces: [] });
  }

  /** Called while they are there: a photo may be exchanged after its piece was made. */
  async learnFiles({ data }: BatchRow): Promise<void> {
    for (const { value, currentFile, isOwn } of data) {
      if (!currentFile || isOwn || this.#meanings.has(value)) continue;
      // A file may have changed on the disk since it was chosen. Within a table, its id names it as well.
      const digest = await digestOf(currentFile).catch(() => undefined);
      if (digest) this.#meanings.set(value, digest);
    }
  }

  // ---- as files keep it

  /** Also when it is empty: earlier versions write none, and know nothing of what is made. */
  write(table: BatchTable): StoredLedger {
    const own = this.#seriesOf(table);
    const others = this.#all.filter(one => one !== own && one.pieces.length > 0).slice(0, MOST_FORMER_SERIES);
    if (!others.length && !own.pieces.length) return { series: [], meanings: {} };
    const series = [{ list: this.#rowsOf(table), pieces: own.pieces }, ...others];
    const rows = series.flatMap(({ list, pieces }) => [...list, ...pieces.map(({ made }) => made)]);
    const ids = new Set(rows.flatMap(row => Object.entries(row).flat()));
    return {
      series: series.map(one => ({ ...one })),
      meanings: Object.fromEntries([...this.#meanings].filter(([id]) => ids.has(id))),
    };
  }

  read({ series: [own = { list: [], pieces: [] }, ...others], meanings }: StoredLedger): void {
    this.#meanings = new Map(Object.entries(meanings));
    this.#series = new Map([...others.reverse().map((one, at) => [`${at}`, one] as const), ['', own]]);
  }
}
