import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { serveTasks } from './serve-tasks';

serveTasks({
  calculateFileHash: async ({ filepath, algorithm }: { filepath: string; algorithm: string }) => {
    if (!filepath) throw new Error('=> [worker][calculateFileHash] File path is required');
    const hash = createHash(algorithm);
    await pipeline(createReadStream(filepath), hash);
    return hash.digest('hex');
  },
  optimizeSvg: async (svg: string) => (await import('./optimize-svg')).optimizeSvg(svg),
});
