import { isPlainRecord } from '@/canvas/model/deep-copy';
import type { Piece, Series, StoredLedger } from './ledger';
import { contentsOf, type RowContents } from './row-matcher';
import type { BatchTable } from './table';

// Files come from anywhere: what isn't as expected is left out.

export const toRecords = (list: unknown) => (Array.isArray(list) ? list.filter(isPlainRecord) : []);

const readTexts = (texts: unknown): Record<string, string> =>
  Object.fromEntries(Object.entries(isPlainRecord(texts) ? texts : {}).map(([name, text]) => [name, String(text)]));

const readPiece = ({ id, isFinished, made, by }: Record<string, unknown>): Piece[] =>
  typeof id === 'string'
    ? [{ id, isFinished: isFinished === true, made: readTexts(made), ...(typeof by === 'string' && { by }) }]
    : [];

export function readLedger(ledger: unknown): StoredLedger | undefined {
  if (!isPlainRecord(ledger)) return undefined;
  const series = toRecords(ledger.series).map(({ list, pieces }) => ({
    list: toRecords(list).map(readTexts),
    pieces: toRecords(pieces).flatMap(readPiece),
  }));
  return { series, meanings: readTexts(ledger.meanings) };
}

// ---- earlier versions: each row had its last job with it

function readKey(key: unknown): RowContents {
  try {
    return readTexts(Object.fromEntries(JSON.parse(String(key))));
  } catch {
    return {};
  }
}

function readJobs(rows: Record<string, unknown>, table: BatchTable): Piece[] {
  return [...table].flatMap(([id, row]) => {
    const { job } = isPlainRecord(rows[id]) ? rows[id] : {};
    if (!isPlainRecord(job)) return [];
    const own = contentsOf(row);
    const made = isPlainRecord(job.made) ? readTexts(job.made) : own;
    // Once they noted how large a file was, and they didn't know which ones the template shows itself.
    for (const { varID, value, currentFile } of row.data)
      if (currentFile && [value, String(currentFile.size)].includes(made[varID])) made[varID] = own[varID];
    return readPiece({ ...job, made });
  });
}

/** Of lists that others had replaced, they noted what each row had shown. Several of them could name one piece. */
export function readEarlierJobs(rows: Record<string, unknown>, formerLists: unknown, table: BatchTable): StoredLedger {
  const series: Series[] = [{ list: [...table.values()].map(contentsOf), pieces: readJobs(rows, table) }];
  for (const former of Array.isArray(formerLists) ? formerLists : []) {
    const list = toRecords(former).map(({ key, job }) => ({ made: readKey(key), job }));
    const pieces = list.flatMap(({ made, job }) => (isPlainRecord(job) ? readPiece({ ...job, made }) : []));
    const isKnown = ({ id }: Piece) => series.some(one => one.pieces.some(piece => id && piece.id === id));
    const same = series.find(one => one.pieces.some(({ id }) => id && pieces.some(piece => piece.id === id)));
    if (same) same.pieces = [...same.pieces, ...pieces.filter(piece => piece.id && !isKnown(piece))];
    else series.push({ list: list.map(({ made }) => made), pieces });
  }
  return { series, meanings: {} };
}
