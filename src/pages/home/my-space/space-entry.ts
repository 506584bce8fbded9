/** A project in My Space, or a file of the service before it that has not moved yet. */
export interface SpaceEntry {
  type: 'newCloud' | 'oldCloud';
  key: string;
  name: string;
  cover: string;
  fileSize: number;
  /** Seconds. */
  time: number;
  /** The machine that it is for. */
  device?: string;
  cloudProjectId?: string;
  /** Of the older service: the file itself, or the one that this project came from. */
  fileId?: string;
  url?: string;
}

type Row = Record<string, any>;
export type DeviceNames = ReadonlyMap<string, string>;

export const toProject = (row: Row, names: DeviceNames): SpaceEntry => ({
  type: 'newCloud',
  key: String(row.cloudProjectId),
  name: String(row.name ?? ''),
  cover: String(row.cover ?? ''),
  fileSize: Number(row.fileSize) || 0,
  time: Number(row.cloudSyncTime) || 0,
  device: names.get(row.deviceInfo?.extId as string),
  cloudProjectId: String(row.cloudProjectId),
  fileId: row.oldProjectId ? String(row.oldProjectId) : undefined,
});

export const toOldFile = (row: Row): SpaceEntry => ({
  type: 'oldCloud',
  key: `old-${row.id}`,
  name: String(row.name ?? ''),
  cover: String(row.cover ?? ''),
  fileSize: Number(row.fileSize) || 0,
  time: Number(row.createdAt) || 0,
  device: row.deviceExtID as string | undefined,
  fileId: String(row.id),
  url: row.url as string | undefined,
});

/** A cover keeps its address when it changes. */
export const coverOf = ({ cover, time }: SpaceEntry): string =>
  !cover || cover.startsWith('data:') ? cover : `${cover}${cover.includes('?') ? '&' : '?'}timestamp=${time}`;
