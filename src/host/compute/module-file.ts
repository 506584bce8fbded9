/*
 * Swaps the installed computation module for another file and can bring the earlier one back. A
 * candidate is copied beside the installed file, tried in a worker process and renamed into place
 * only once it has answered. A failure on the way removes the candidate.
 */
import { existsSync, readFileSync } from 'node:fs';
import { copyFile, rename, rm } from 'node:fs/promises';
import { join, normalize } from 'node:path';
import { withUnlock } from '../files/unlock-files';
import { paths } from '../paths';
import { ComputationWorker } from './computation-worker';

/** The computation module, one file that can be replaced. */
export const moduleFile = paths.nativeModuleFile;

/** Nothing when the module doesn't say. */
export const moduleVersion = (): string => {
  try {
    const { version } = JSON.parse(readFileSync(join(paths.nativeModule, 'package.json'), 'utf8')) as {
      version?: string;
    };
    return version ?? '';
  } catch {
    return '';
  }
};

const backupOf = (file: string) => `${file}.origin`;

/** Fails unless the file can be loaded and offers what every job needs. */
const tryModule = async (file: string) => {
  const worker = new ComputationWorker('kvq-worker', file);
  try {
    const payload = { action: 'genGCodeSync', payload: { inputDir: '', outputFile: '' } };
    // The result isn't looked at: any answer without an error within 30 seconds passes.
    await worker.request({ id: 'try', method: 'kvqHandle', payload }, 30_000);
  } finally {
    worker.destroy();
  }
};

export type Confirm = (path: string) => Promise<boolean>;

/** Puts another module in the place of the installed one, which is kept beside it. */
export const replaceModule = async (path: string, confirm: Confirm, file = moduleFile): Promise<boolean> => {
  const source = normalize(path);
  if (!existsSync(file)) throw new Error('替换失败，kvx_cpp_module.node不存在');
  if (!(await confirm(source))) return false;
  const candidate = `${file}.new.js`;
  try {
    // The trial runs on the copy, so what was tried is what gets installed, even if the source
    // changes meanwhile.
    await copyFile(source, candidate);
    await tryModule(candidate);
    // An existing backup is never overwritten: when A is replaced by B and then B by C, the backup
    // is still A.
    if (!existsSync(backupOf(file))) await copyFile(file, backupOf(file));
    await withUnlock(file, () => rename(candidate, file));
    return true;
  } catch (error) {
    await rm(candidate, { force: true });
    console.error('replaceKVQ error', error);
    throw new Error('替换失败，请查看日志', { cause: error });
  }
};

export const recoverModule = async (file = moduleFile): Promise<boolean> => {
  if (!existsSync(backupOf(file))) throw new Error('恢复失败，没有备份文件kvx_cpp_module.node.origin');
  try {
    // The rename uses the backup up, so the next replacement makes a new one.
    await withUnlock(file, () => rename(backupOf(file), file));
    return true;
  } catch (error) {
    console.error('recoverKVQ error', error);
    throw new Error('恢复失败，请查看日志', { cause: error });
  }
};
