const PNG = 'data:image/png;base64,';
/** How each such picture begins; its sides follow, in pixels. */
const SIGNATURE = '\x89PNG\r\n\x1a\n\0\0\0\rIHDR';
const LARGEST_SIDE = 2048;

/**
 * Whether an address holds a small picture, as this application makes them for lists. What comes with a stranger's file
 * and is shown there again and again, at each start, mustn't be anything else: a drawing of some lines can keep a page
 * busy for ever, and a few bytes can stand for pixels that fill the memory.
 */
export function isSmallPicture(address: unknown): address is string {
  if (typeof address !== 'string' || !address.startsWith(PNG)) return false;
  try {
    const head = atob(address.slice(PNG.length, PNG.length + 32));
    const sides = new DataView(Uint8Array.from(head, letter => letter.charCodeAt(0)).buffer, SIGNATURE.length, 8);
    return head.startsWith(SIGNATURE) && Math.max(sides.getUint32(0), sides.getUint32(4)) <= LARGEST_SIDE;
  } catch {
    return false;
  }
}
