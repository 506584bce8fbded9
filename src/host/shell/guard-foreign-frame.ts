import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { paths } from '../paths';
import type { BrowserConnection } from './browser-connection';

const isForeign = (url: string) => /^https?:/.test(url) && !new URL(url).hostname.endsWith('.loomwork.localhost');

/** Keeps what the browser offers by keys, wheel and buttons from pages that know nothing of the window they are in. */
export const guard = readFile(join(paths.dist, 'guard.js'), 'utf8');

export const guardForeignFrame = async (
  connection: BrowserConnection,
  { targetId, type, url }: { targetId: string; type: string; url: string },
): Promise<void> => {
  if (type !== 'iframe' || !isForeign(url)) return;
  const { sessionId } = await connection.send('Target.attachToTarget', { targetId, flatten: true });
  await connection.send('Runtime.evaluate', { expression: await guard }, sessionId);
  await connection.send('Target.detachFromTarget', { sessionId });
};
