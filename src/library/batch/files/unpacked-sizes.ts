const END = 0x06054b50;
const END_SIZE = 22;
const ENTRY = 0x02014b50;
const ENTRY_SIZE = 46;

/** How large the files within a zip archive are, as its own directory tells; other files have none. */
export function unpackedSizes(bytes: Uint8Array): number[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // Only a comment of the archive stands behind it.
  let end = bytes.length - END_SIZE;
  const first = Math.max(0, end - 0xffff);
  while (end >= first && view.getUint32(end, true) !== END) end--;
  if (end < first) return [];
  const sizes: number[] = [];
  for (let at = view.getUint32(end + 16, true); at <= end - ENTRY_SIZE && view.getUint32(at, true) === ENTRY;) {
    sizes.push(view.getUint32(at + 24, true));
    at += ENTRY_SIZE + [28, 30, 32].reduce((length, field) => length + view.getUint16(at + field, true), 0);
  }
  return sizes;
}
