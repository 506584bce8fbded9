import type { DialogOptions, FileContent, FileHelper, SaveOptions } from '../file-types';
import { host } from '../host-operations';
import { logger } from '../logger';
import { absolute, path as paths } from '../paths';
import { invoke } from '../transport';
import { contentOf, writeOptions } from './file-system';

const CANCEL = 'CANCEL';

interface DialogResult {
  canceled: boolean;
  filePath?: string;
  filePaths?: string[];
}

const DEFAULT_SAVE: DialogOptions = {
  filters: [{ name: 'KVX Project', extensions: ['kvx'] }],
  defaultPath: 'untitled.kvx',
};

export const openDialog = async (options: DialogOptions = {}): Promise<string> => {
  const { canceled, filePaths = [] } = await invoke<DialogResult>('OPEN_FILE_DIALOG', options);
  if (canceled || !filePaths[0]) throw CANCEL;
  return filePaths[0];
};

export const saveDialog = async (options: DialogOptions = {}, check?: (name: string) => unknown): Promise<string> => {
  const { canceled, filePath } = await invoke<DialogResult>('OPEN_SAVE_DIALOG', { ...DEFAULT_SAVE, ...options });
  if (canceled || !filePath) throw CANCEL;
  const refusal = await check?.(paths.basename(filePath));
  if (refusal) throw refusal;
  return filePath;
};

/** The given path where it can be written over, else one that the user chooses. */
const chooseTarget = async (path: string, { saveAs, save }: SaveOptions): Promise<string> => {
  const isUsable = path && !saveAs && paths.dirname(path) !== '.' && (await host.exists(path));
  return isUsable ? path : saveDialog(save);
};

const save = async (path: string, data: FileContent, options: SaveOptions = {}): Promise<string> => {
  const target = await chooseTarget(path, options);
  await host.write(target, await contentOf(data), writeOptions(options.write));
  return target;
};

const saveLargeFile = async (from: string, path: string, isAbsolute = false, options: SaveOptions = {}) => {
  const target = await chooseTarget(path, options);
  await host.copy(absolute(from, isAbsolute), target);
  return target;
};

const packageAllLog = async (path: string, extension: string, data: FileContent, options: SaveOptions = {}) => {
  const folder = await chooseTarget(path, options);
  const name = `kvx_device_log.${extension}`;
  await host.packageLogs(folder, logger.getLogPath(), name, await contentOf(data), writeOptions(options.write));
  return folder;
};

export const dialogs = { openDialog, saveDialog, save, saveLargeFile, packageAllLog } satisfies Partial<FileHelper>;
