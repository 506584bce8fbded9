const USUAL = 'windows-1252';

/** The text of a drawing. Most are written in UTF-8, whatever they say; the first line of older ones names their code. */
export function decodeSvg(file: ArrayBuffer): string {
  const [first, second] = new Uint8Array(file);
  if (first === 0xfe || first === 0) return new TextDecoder('utf-16be').decode(file);
  if (first === 0xff || second === 0) return new TextDecoder('utf-16le').decode(file);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(file);
  } catch {
    const head = new TextDecoder(USUAL).decode(file.slice(0, 1000));
    const [, name = USUAL] = /<\?xml[^>]*\sencoding\s*=\s*["'](?!utf)([^"']+)/i.exec(head) ?? [];
    try {
      return new TextDecoder(name).decode(file);
    } catch {
      return new TextDecoder(USUAL).decode(file);
    }
  }
}
