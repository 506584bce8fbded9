import { mkdir, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { WriteOptions } from '@/protocol/file-requests';
import { copy, remove } from './folders';
import { write, type Content } from './write-file';

const isLogPackage = async (folder: string) => (await readdir(folder)).some(name => name.startsWith('kvx_device_log.'));

/** A folder with the device's log and all of the application's; an earlier one at the same place is replaced. */
export const packageLogs = async (
  folder: string,
  logFolder: string,
  dataName: string,
  data: Content,
  options?: WriteOptions,
): Promise<void> => {
  const existing = await stat(folder).catch(() => undefined);
  const isReplaceable =
    !existing || existing.isFile() || (await isLogPackage(folder)) || (await readdir(folder)).length === 0;
  if (!isReplaceable) throw new Error(`"${folder}" holds other files and is left as it is.`);
  if (existing) await remove(folder);
  await mkdir(folder, { recursive: true });
  await write(join(folder, dataName), data, options);
  await copy(logFolder, folder);
};
