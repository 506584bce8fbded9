import { sortBy } from 'lodash-es';
import { digestOf } from './contents';
import { hasFile, type BatchRow, type BatchTable } from './table';

/** By variable: the text, or the id of the file. */
export type RowContents = Record<string, string>;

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

interface Made {
  id?: string;
  isFinished?: boolean;
  made?: RowContents;
}

/** Finds rows and their pieces again by what they show, though elements are drawn anew and files chosen again. */
export class RowMatcher {
  /** By id: the name of a variable, and the digest of a file, since the same photo may be in several. */
  #meanings = new Map<string, string>();

  // ---- what ids mean

  /** From a file that takes the place of the one before. */
  read(meanings: Readonly<Record<string, string>>): void {
    this.#meanings = new Map(Object.entries(meanings));
  }
  /** What is known here stays. */
  learn(meanings: Readonly<Record<string, string>>): void {
    this.#meanings = new Map([...Object.entries(meanings), ...this.#meanings]);
  }
  rowsOf(table: BatchTable): RowContents[] {
    for (const { data } of table.values()) for (const { varID, name } of data) this.#meanings.set(varID, name);
    return [...table.values()].map(contentsOf);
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
  meaningsIn(rows: readonly RowContents[]): Record<string, string> {
    const ids = new Set(rows.flatMap(row => Object.entries(row).flat()));
    return Object.fromEntries([...this.#meanings].filter(([id]) => ids.has(id)));
  }

  // ---- what rows show

  #show(row: RowContents): Shown {
    const shown = new Map<string, string>();
    for (const [id, value] of Object.entries(row)) {
      const name = this.#meanings.get(id) ?? id;
      shown.set(shown.has(name) ? id : name, this.#meanings.get(value) ?? value);
    }
    return shown;
  }
  showSame(one: RowContents, other: RowContents): boolean {
    return areSame(this.#show(one), this.#show(other));
  }

  /** Each piece belongs to one row that shows the same, whichever that is; those that are made are given away first. */
  share<Piece extends Made>(
    rows: readonly RowContents[],
    pieces: readonly Piece[],
    fit = areSame,
  ): (Piece | undefined)[] {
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

  /** Also those that were completed since. */
  countSame(rows: readonly RowContents[], list: readonly RowContents[]): number {
    const all = list.map(made => ({ made }));
    const same = this.share(rows, all);
    const changed = rows.filter((_, at) => !same[at]);
    const left = all.filter(one => !same.includes(one));
    return [...same, ...this.share(changed, left, areAlike)].filter(Boolean).length;
  }
}
