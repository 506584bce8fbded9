import { createFontRecordStore, type GroupedFontList, type StoredFontRecords } from '@/fonts';
import { fs } from '@/platform/bridge';
import { getBridge } from '@/platform/get-bridge';
import { openSharedDatabase } from '@/platform/shared-database';
import { WorkerTasks } from '@/workers/worker-tasks';
import type { FontListRequest } from './font-list-worker';

const createWorker = () => new Worker(new URL('./font-list-worker.ts', import.meta.url), { type: 'module' });

async function readFonts(): Promise<GroupedFontList> {
  const bridge = getBridge();
  const records = createFontRecordStore(openSharedDatabase);
  const paths = (await bridge?.getFontPaths()) ?? [];
  const modified = (path: string) =>
    fs.stat(path).then(
      ({ mtimeMs }) => mtimeMs,
      () => undefined,
    );
  const request: FontListRequest = {
    appVersion: bridge?.version ?? '',
    platform: bridge?.getOsPlatform() ?? '',
    origin: location.origin,
    files: await Promise.all(paths.map(async path => [path, await modified(path)] as [string, number | undefined])),
    stored: await records.load().catch(() => undefined),
    openConfig: localStorage.getItem('FontOpenConfig'),
  };
  const worker = new WorkerTasks(createWorker);
  try {
    const { list, stored } = await worker.ask<{ list: GroupedFontList; stored?: StoredFontRecords }>('read', request);
    if (stored) records.save(stored).catch((error: unknown) => console.warn('=> font records', error));
    return list;
  } finally {
    worker.end();
  }
}

let reading: Promise<GroupedFontList> | undefined;
let isRead = false;

/**
 * All fonts of the application and the computer. Read once for all views, beside the page: the tabs stay quick. Once more
 * for whoever misses one.
 */
export function getGroupedFontList(isNew = false): Promise<GroupedFontList> {
  if (isNew && isRead) reading = undefined;
  if (reading) return reading;
  isRead = false;
  reading = readFonts().finally(() => (isRead = true));
  reading.catch(() => (reading = undefined));
  return reading;
}
