/** How browsers call the codes that drawings name. */
const CODES: Record<string, string> = {
  ANSI_874: 'windows-874',
  ANSI_932: 'shift_jis',
  ANSI_936: 'gbk',
  ANSI_949: 'euc-kr',
  ANSI_950: 'big5',
  DOS866: 'ibm866',
};

const codeOf = (name = ''): string =>
  CODES[name] ?? (/^ANSI_125\d$/.test(name) ? name.replace('ANSI_', 'windows-') : 'windows-1252');

/**
 * The text of a drawing. Since 2007 they are written in UTF-8; older ones name the code of their letters, without which
 * the names of different blocks and layers could become the same.
 */
export function decodeDxf(file: ArrayBuffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(file);
  } catch {
    const head = new TextDecoder('windows-1252').decode(file.slice(0, 64 * 1024));
    const [, name] = /\$DWGCODEPAGE\s+3\s+(\w+)/.exec(head) ?? [];
    return new TextDecoder(codeOf(name?.toUpperCase())).decode(file);
  }
}
