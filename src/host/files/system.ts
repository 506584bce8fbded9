import { statfs } from 'node:fs/promises';
import { arch, cpus, totalmem } from 'node:os';

export const systemInfo = () => ({
  arch: arch(),
  cpu: cpus()[0]?.model.trim() ?? '',
  memory: totalmem() / 1024 ** 3,
});

/** Space of the volume that holds the path, in bytes. */
export const diskInfo = async (path: string) => {
  const { bavail, bfree, blocks, bsize } = await statfs(path);
  return { available: bavail * bsize, free: bfree * bsize, total: blocks * bsize };
};
