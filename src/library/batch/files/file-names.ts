/** How archives write names that aren't marked as Unicode, after the table of the first PCs. */
const CP437 = [
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐',
  '└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0',
].join('');

/** All that the bytes of a name can mean. */
export function readNames(bytes: Uint8Array): string[] {
  try {
    return [new TextDecoder('utf-8', { fatal: true }).decode(bytes)];
  } catch {
    const old = [...bytes].map(byte => (byte < 128 ? String.fromCharCode(byte) : CP437[byte - 128])).join('');
    return [old, new TextDecoder('gb18030').decode(bytes)];
  }
}

/** One form for all: systems write accents apart or not, and people don't mind capitals. */
export const plainName = (name: string): string => name.normalize('NFC').trim().toLowerCase();

export const fileNameOf = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);

/** Without the dot. */
export const endingOf = (name: string): string => /\.([^.]*)$/.exec(plainName(name))?.[1] ?? '';

/** What systems and office programs leave beside the user's files. */
export const isLeftover = (path: string): boolean =>
  path.includes('__MACOSX/') || /^(\._|~\$|\.~)|\.~/.test(fileNameOf(path));

const stemOf = (name: string): string => name.slice(0, name.lastIndexOf('.'));

/**
 * The file that a cell names, with its ending or without. Endings count in the given order. Only when no file has just
 * that name, the one that begins with it, as a word of its own. One of several, or one that another cell names, would show
 * somebody else.
 */
export function findFile<File extends { names: readonly string[] }>(
  files: readonly File[],
  wanted: string,
  endings: readonly string[],
  /** Plain names, of all cells of the column. */
  named: ReadonlySet<string> = new Set(),
): File | undefined {
  const name = plainName(wanted);
  if (!name) return undefined;
  const candidates = endings.flatMap(ending =>
    files.flatMap(file => {
      const own = file.names.map(path => plainName(fileNameOf(path))).filter(known => endingOf(known) === ending);
      return own.length ? { file, own } : [];
    }),
  );
  const find = (fits: (known: string) => boolean) => candidates.find(({ own }) => own.some(fits))?.file;
  const exact = find(known => known === name) ?? find(known => stemOf(known) === name);
  if (exact) return exact;
  const beginsSo = (known: string) => known.startsWith(name) && !/^[\p{L}\p{N}]/u.test(known.slice(name.length));
  const alike = candidates.flatMap(({ file, own }) => {
    const known = own.find(beginsSo);
    return known && !named.has(known) && !named.has(stemOf(known)) ? { file, stem: stemOf(known) } : [];
  });
  return alike.every(({ stem }) => stem === alike[0].stem) ? alike[0]?.file : undefined;
}
