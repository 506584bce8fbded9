/*
 * Computes digests of files in two ways: `getFileHash` hands the work to a worker and takes any
 * algorithm name, while `calculateMd5` streams the file through a hash in the calling thread.
 */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { exists } from './exists';
import { runInWorker } from './worker-runner';

/** Digest of a file, computed beside the host's own work. A failure is `{error: true, msg}`. */
export const getFileHash = async (filepath: string, algorithm: string): Promise<{ error: false; digest: string }> => {
  // Callers catch a plain object, not an `Error`, so they must read `msg`.
  if (!(await exists(filepath))) throw { error: true, msg: '文件不存在' };
  try {
    const task = { type: 'calculateFileHash', payload: { filepath, algorithm } };
    return { error: false, digest: await runInWorker<string>('file.worker', task) };
  } catch (error) {
    throw { error: true, msg: error instanceof Error ? error.message : error };
  }
};

/**
 * Reads piece by piece, so the file's size doesn't matter for memory. Failures arrive as the
 * stream's own errors.
 */
export const calculateMd5 = async (path: string): Promise<string> => {
  const hash = createHash('md5');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
};
