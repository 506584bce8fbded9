import { partition } from 'lodash-es';
import { RowMatcher, type RowContents } from './row-matcher';
import type { BatchRow, BatchTable } from './table';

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

const listOf = (table: BatchTable): string => [...table.values()][0]?.list ?? '';

/** Knows who has got a piece: by what pieces show, so that rows may be mended, sorted, read anew and taken back. */
export class Ledger {
  /** By list. Those of one order share theirs. */
  #series = new Map<string, Series>([['', { list: [], pieces: [] }]]);
  readonly #matcher = new RowMatcher();

  /** The latest first. */
  get #all(): Series[] {
    return [...new Set(this.#series.values())].reverse();
  }
  get pieces(): Piece[] {
    return this.#all.flatMap(({ pieces }) => pieces);
  }
  #seriesOf(table: BatchTable): Series {
    return this.#series.get(listOf(table))!;
  }
  /** The same with the rows as they are now. */
  #presentSeries(table: BatchTable): Series {
    const series = this.#seriesOf(table);
    series.list = this.#matcher.rowsOf(table);
    return series;
  }

  // ---- pieces

  /** The job of each row, in their order. */
  jobsOf(table: BatchTable): (Piece | undefined)[] {
    return this.#matcher.share(this.#matcher.rowsOf(table), this.#seriesOf(table).pieces);
  }

  /** A job gets on its way, or a piece isn't wanted, or wanted after all. */
  note(table: BatchTable, job: Piece): void {
    const series = this.#seriesOf(table);
    if (job.id || job.isFinished) {
      series.pieces = [job, ...series.pieces];
      return;
    }
    const unwanted = series.pieces.find(({ id, made }) => !id && this.#matcher.showSame(made, job.made));
    series.pieces = series.pieces.filter(piece => piece !== unwanted);
  }

  /** Tells whether it is one of these. */
  finish(jobId: string): boolean {
    const isMeant = ({ id, isFinished }: Piece) => id === jobId && !isFinished;
    const meant = this.#all.filter(({ pieces }) => pieces.some(isMeant));
    for (const series of meant)
      series.pieces = series.pieces.map(piece => (isMeant(piece) ? { ...piece, isFinished: true } : piece));
    return meant.length > 0;
  }

  /** All pieces once more. Gives the function that takes that back: what has been made since stays made. */
  restart(table: BatchTable): () => void {
    const series = this.#seriesOf(table);
    const { pieces: before } = series;
    series.pieces = [];
    return () => (series.pieces = [...series.pieces, ...before]);
  }

  // ---- what others have noted

  #isSameOrder(list: readonly RowContents[], theirs: readonly RowContents[]): boolean {
    return this.#matcher.countSame(list, theirs) * 2 >= theirs.length;
  }

  /**
   * Somebody else has changed the project while these were made, and knew nothing of them. Each order is found again by
   * its list.
   */
  join(table: BatchTable, { series, meanings }: StoredLedger): void {
    this.#matcher.learn(meanings);
    const present = this.#presentSeries(table);
    for (const { list, pieces } of series) {
      for (const { id, isFinished } of pieces) if (isFinished) this.finish(id);
      const known = new Set(this.pieces.map(({ id }) => id));
      const missing = pieces.filter(({ id }) => !known.has(id));
      const same = [present, ...this.#all].find(one => this.#isSameOrder(one.list, list));
      if (same) same.pieces = [...missing, ...same.pieces];
      else this.#series.set(crypto.randomUUID(), { list, pieces: missing });
    }
  }

  /**
   * Another computer has noted pieces, too. What was noted here since both knew the same counts as it is here, and all else
   * as it is there. `isNew` tells that of a job; whether this ledger has it decides where nobody knows.
   */
  merge(table: BatchTable, { series, meanings }: StoredLedger, isNew: (id: string, isHere: boolean) => boolean): void {
    this.#matcher.learn(meanings);
    const left = [...series];
    for (const own of new Set([this.#presentSeries(table), ...this.#all])) {
      const at = left.findIndex(({ list }) => this.#isSameOrder(own.list, list));
      const theirs = at < 0 ? [] : left.splice(at, 1)[0].pieces;
      own.pieces = this.#mergePieces(own, theirs, isNew);
    }
    for (const one of left) this.#series.set(crypto.randomUUID(), { ...one });
  }

  #mergePieces(
    { list, pieces }: Series,
    theirs: readonly Piece[],
    isNew: (id: string, isHere: boolean) => boolean,
  ): Piece[] {
    const here = new Set(pieces.map(({ id }) => id));
    const stillThere = theirs.filter(({ id }) => !isNew(id, here.has(id)));
    const [known, come] = partition(stillThere, ({ id }) => here.has(id));
    const mine = pieces.filter(({ id }) => isNew(id, true));
    const all = [...come, ...mine, ...known];
    // Who was second with a row gives way.
    const withRow = new Set(this.#matcher.share(list, all));
    return all.filter(piece => piece.isFinished || !mine.includes(piece) || withRow.has(piece));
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
    const present = this.#presentSeries(before);
    const rows = this.#matcher.rowsOf(table);
    const isMade = (list: readonly RowContents[], { pieces }: Series) =>
      this.#matcher.share(list, pieces).every(piece => piece?.isFinished);
    const isSameOrder = (series: Series) => {
      const { length } = series.list;
      const compared = isMade(series.list, series) ? Math.max(length, rows.length) : length;
      return this.#matcher.countSame(rows, series.list) * 2 >= compared;
    };
    const former = [present, ...this.#all].find(isSameOrder);
    const goesOn = former && !(isMade(former.list, former) && isMade(rows, former));
    this.#series.set(listOf(table), goesOn ? former : { list: rows, pieces: [] });
  }

  learnFiles(row: BatchRow): Promise<void> {
    return this.#matcher.learnFiles(row);
  }

  // ---- as files keep it

  /** Also when it is empty: earlier versions write none, and know nothing of what is made. */
  write(table: BatchTable): StoredLedger {
    const own = this.#seriesOf(table);
    const others = this.#all.filter(one => one !== own && one.pieces.length > 0).slice(0, MOST_FORMER_SERIES);
    if (!others.length && !own.pieces.length) return { series: [], meanings: {} };
    const series = [{ list: this.#matcher.rowsOf(table), pieces: own.pieces }, ...others];
    const rows = series.flatMap(({ list, pieces }) => [...list, ...pieces.map(({ made }) => made)]);
    return { series: series.map(one => ({ ...one })), meanings: this.#matcher.meaningsIn(rows) };
  }

  read({ series: [own = { list: [], pieces: [] }, ...others], meanings }: StoredLedger): void {
    this.#matcher.read(meanings);
    this.#series = new Map([...others.reverse().map((one, at) => [`${at}`, one] as const), ['', own]]);
  }
}
