import { execFile } from 'node:child_process';
import { dirname, isAbsolute, join } from 'node:path';
import { promisify } from 'node:util';
import { paths } from '../paths';
import { withoutWindow } from '../system-programs';
import { exists } from './exists';
import { runInWorker } from './worker-runner';

const BATCH_SIZE = 15;

const findTool = async () => {
  const packaged = join(dirname(process.execPath), 'tools/handle.exe');
  if (await exists(packaged)) return packaged;
  const names: Record<string, string> = { arm64: 'handle64a.exe', ia32: 'handle.exe' };
  return join(paths.root, 'tools/win', names[process.arch] ?? 'handle64.exe');
};

/** Makes other programs let go of a file or folder. Only Windows holds files back like this. */
export const tryUnlockFiles = async (path: string): Promise<void> => {
  if (process.platform !== 'win32') return;
  if (!isAbsolute(path)) throw new Error(`path is not absolute, path: ${path}`);
  const handle = await findTool();
  if (!(await exists(handle))) throw new Error(`handle.exe not found, path: ${handle}`);

  const start = performance.now();
  const cost = () => ((performance.now() - start) / 1000).toFixed(2);
  const { stdout } = await promisify(execFile)(handle, [path], withoutWindow);
  console.log('=> [try_unlock_files] search handle stdout:', stdout);
  if (!stdout) return console.log(' => [try_unlock_files] no stdout output');

  const lines = stdout.split('\n');
  console.log(`=> [try_unlock_files] found ${lines.length} handles to process`);
  try {
    await runInWorker('handle.worker', { type: 'processUnlock', payload: { handle, lines, batchSize: BATCH_SIZE } });
    console.log(`=> [try_unlock_files] all files unlocked successfully, cost ${cost()}s`);
  } catch (error) {
    console.error(`=> [try_unlock_files] failed, cost ${cost()}s, error:`, error);
    throw error;
  }
};

/** Removes or replaces a file or folder; when that fails because another program holds it, once more without that. */
export const withUnlock = async <T>(path: string, change: () => Promise<T>): Promise<T> => {
  try {
    return await change();
  } catch (error) {
    console.error('removeSyncWithUnlock error', error);
    if (process.platform !== 'win32' || !(await exists(path))) throw error;
    console.log('try unlock files');
    await tryUnlockFiles(path);
    return change();
  }
};
