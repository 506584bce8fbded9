/** A cell, in quotes when there are line breaks in it, and what separates it from the next one. */
const CELL = /(?:"((?:[^"]|"")*)"|([^\t\n]*))(\t|\n|$)/g;

/** Rows of cells, as spreadsheets copy them. */
export function readPastedCells(text: string): string[][] {
  const rows: string[][] = [[]];
  for (const [whole, quoted, , end] of text.replaceAll(/\r\n?/g, '\n').replace(/\n$/, '').matchAll(CELL)) {
    const isQuoted = quoted !== undefined && /[\t\n]/.test(quoted);
    rows.at(-1)!.push(isQuoted ? quoted.replaceAll('""', '"') : whole.slice(0, whole.length - end.length));
    if (end === '') break;
    if (end === '\n') rows.push([]);
  }
  return rows;
}
