import type { BrowserConnection } from './browser-connection';

const isForeign = (url: string) => /^https?:/.test(url) && !new URL(url).hostname.endsWith('.loomwork.localhost');

/** The keys that reload or close a page would do so to the whole window, also those of a Cyrillic or Hebrew keyboard. */
export const RELOAD_GUARD = `addEventListener('keydown', event => {
  const key = event.key.toLowerCase();
  const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey;
  if (key === 'f5' || (isCommand && (['r', 'w'].includes(key) || (!/[a-z]/.test(key) && ['KeyR', 'KeyW'].includes(event.code))))) event.preventDefault();
}, true)`;

/** Pages of someone else's know nothing of the window that they are in. */
export const guardForeignFrame = async (
  connection: BrowserConnection,
  { targetId, type, url }: { targetId: string; type: string; url: string },
): Promise<void> => {
  if (type !== 'iframe' || !isForeign(url)) return;
  const { sessionId } = await connection.send('Target.attachToTarget', { targetId, flatten: true });
  await connection.send('Runtime.evaluate', { expression: RELOAD_GUARD }, sessionId);
  await connection.send('Target.detachFromTarget', { sessionId });
};
