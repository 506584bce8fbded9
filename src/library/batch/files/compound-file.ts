const MARK = 0xd0cf11e0;
const NOTHING = 0xffffffff;
/** Numbers from here on are no sectors. */
const LAST_SECTOR = 0xfffffff9;
const ENTRY_SIZE = 128;
/** By the number that names them. */
const SECTOR_SIZES: Partial<Record<number, number>> = { 9: 512, 12: 4096 };
const TABLES_IN_HEAD = 109;

/** The links of all entries to others: two neighbours and what is in it. */
function readEntries(bytes: Uint8Array, size: number): number[][] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const read = (at: number) => (at + 4 <= bytes.length ? view.getUint32(at, true) : NOTHING);
  const start = (sector: number) => (sector + 1) * size;
  /** Follows a chain until it ends or comes back. */
  const follow = (first: number, next: (sector: number) => number) => {
    const chain = new Set<number>();
    let sector = first;
    while (sector <= LAST_SECTOR && start(sector) < bytes.length && !chain.has(sector)) {
      chain.add(sector);
      sector = next(sector);
    }
    return [...chain];
  };
  const perSector = size / 4;
  const tables = Array.from({ length: TABLES_IN_HEAD }, (_, i) => read(76 + 4 * i));
  for (const sector of follow(read(68), one => read(start(one) + size - 4)))
    for (let i = 0; i < perSector - 1; i++) tables.push(read(start(sector) + 4 * i));
  const nextOf = (sector: number) => read(start(tables[Math.floor(sector / perSector)]) + 4 * (sector % perSector));
  return follow(read(48), nextOf).flatMap(sector =>
    Array.from({ length: size / ENTRY_SIZE }, (_, i) => {
      const at = start(sector) + i * ENTRY_SIZE;
      const links = [68, 72, 76].map(place => read(at + place));
      // Some programs fill what they don't use with zeros.
      const isUnused = bytes[at + 66] === 0;
      return links.filter(link => link !== NOTHING && !(isUnused && link === 0));
    }),
  );
}

/**
 * Whether the folders within an older table are a tree; other files have none. Where they lead back to themselves, the
 * reader of tables goes round until the memory is full.
 */
export function hasSoundFolders(bytes: Uint8Array): boolean {
  const head = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (bytes.length < 512 || head.getUint32(0) !== MARK) return true;
  const size = SECTOR_SIZES[head.getUint16(30, true)];
  // The reader refuses all others.
  if (!size) return true;
  const entries = readEntries(bytes, size);
  const linked = entries.flat();
  const inner = new Set(linked);
  if (inner.size < linked.length) return false;
  const open = entries.flatMap((_, index) => (inner.has(index) ? [] : index));
  let reached = 0;
  for (; open.length; reached++) open.push(...(entries[open.pop()!] ?? []));
  return reached >= entries.length;
}
