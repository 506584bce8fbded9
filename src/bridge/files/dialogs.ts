import { isSilence } from '@/protocol/silent-drives';
import type { DialogOptions, FileContent, FileHelper, SaveOptions } from '../file-types';
import { host } from '../host-operations';
import { log, logger } from '../logger';
import { absolute, dataPath, path as paths } from '../paths';
import { invoke } from '../transport';
import { contentOf, writeOptions } from './file-system';

const CANCEL = 'CANCEL';

const DEFAULT_SAVE: DialogOptions = {
  filters: [{ name: 'KVX Project', extensions: ['kvx'] }],
  defaultPath: 'untitled.kvx',
};

export const openDialog = async (options: DialogOptions = {}): Promise<string> => {
  const { canceled, filePaths = [] } = await invoke('OPEN_FILE_DIALOG', options);
  if (canceled || !filePaths[0]) throw CANCEL;
  return filePaths[0];
};

export const saveDialog = async (options: DialogOptions = {}, check?: (name: string) => unknown): Promise<string> => {
  const { canceled, filePath } = await invoke('OPEN_SAVE_DIALOG', { ...DEFAULT_SAVE, ...options });
  if (canceled || !filePath) throw CANCEL;
  const refusal = await check?.(paths.basename(filePath));
  if (refusal) throw refusal;
  return filePath;
};

/** The given path where it may be written over; otherwise the user has to choose one. Fails when its drive is silent. */
const usableTarget = async (path: string, saveAs = false): Promise<string | undefined> => {
  if (!path || saveAs || paths.dirname(path) === '.') return undefined;
  const status = await host.stat(path).catch((error: unknown) => {
    if (isSilence(error)) throw error;
  });
  const { mode = 0 } = status ?? {};
  // Replacing a write-protected file as a whole would get past its protection.
  return mode & 0o222 ? path : undefined;
};

/**
 * The system's dialog has written the file. Written once more it is certain to last; a disk without the room for two has
 * the one all the same.
 */
const writeAgain = async (contentFile: string, target: string): Promise<void> => {
  try {
    await host.copy(contentFile, target);
  } catch (error) {
    const [wanted, there] = await Promise.all(
      [contentFile, target].map(file => host.stat(file).catch(() => undefined)),
    );
    if (!wanted || wanted.size !== there?.size) throw error;
    log.warn('=> save: written once', error);
  }
};

const save = async (path: string, data: FileContent, options: SaveOptions = {}): Promise<string> => {
  const content = await contentOf(data);
  const known = await usableTarget(path, options.saveAs);
  if (known) {
    await host.write(known, content, { ...writeOptions(options.write), keepsNewer: options.keepsNewer });
    return known;
  }
  // The system's dialog replaces the chosen file at once, so it gets the real content along.
  const contentFile = dataPath(paths.join('temp', crypto.randomUUID()));
  try {
    const isKept = await host.write(contentFile, content, writeOptions(options.write)).then(
      () => true,
      // The disk with our own data may be full, and the one that the user chooses not.
      (error: unknown) => log.warn('=> save: no copy beforehand', error),
    );
    const given = isKept ? { contentFile } : { content, encoding: writeOptions(options.write)?.encoding };
    const target = await saveDialog({ ...options.save, ...given });
    if (isKept) await writeAgain(contentFile, target);
    else await host.write(target, content, writeOptions(options.write));
    return target;
  } finally {
    await host.remove(contentFile).catch(() => {});
  }
};

const saveLargeFile = async (from: string, path: string, isAbsolute = false, options: SaveOptions = {}) => {
  const contentFile = absolute(from, isAbsolute);
  const known = await usableTarget(path, options.saveAs);
  if (known) {
    await host.copy(contentFile, known, { keepsNewer: options.keepsNewer });
    return known;
  }
  const target = await saveDialog({ ...options.save, contentFile });
  await writeAgain(contentFile, target);
  return target;
};

const packageAllLog = async (path: string, extension: string, data: FileContent, options: SaveOptions = {}) => {
  const folder = (await usableTarget(path, options.saveAs)) ?? (await saveDialog(options.save));
  const name = `kvx_device_log.${extension}`;
  await host.packageLogs(folder, logger.getLogPath(), name, await contentOf(data), writeOptions(options.write));
  return folder;
};

export const dialogs = { openDialog, saveDialog, save, saveLargeFile, packageAllLog } satisfies Partial<FileHelper>;
