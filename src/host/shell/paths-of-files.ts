import { resolve } from 'node:path';
import type { BrowserConnection } from './browser-connection';

/** The path of the file that an expression of a page stands for; nothing when it is no file. */
async function pathOf(connection: BrowserConnection, session: string, expression: string): Promise<string | undefined> {
  const { result } = await connection.send('Runtime.evaluate', { expression }, session);
  if (result.className !== 'File') return undefined;
  const { path } = await connection.send('DOM.getFileInfo', { objectId: result.objectId }, session);
  return (path as string) || undefined;
}

/** The path of a file that the user has chosen, or of the folder: of that, the browser gives the files below it. */
export async function pathOfChosen(
  connection: BrowserConnection,
  session: string,
  index: number,
  isFolder: boolean,
): Promise<string> {
  const file = `shell.chosenFiles[${index}]`;
  const path = await pathOf(connection, session, file);
  // An empty one would stand for the folder in which we run.
  if (!path) throw new Error('The chosen file has no path any more.');
  if (!isFolder) return path;
  // Each with its way from there.
  const way = await connection.send('Runtime.evaluate', { expression: `${file}.webkitRelativePath` }, session);
  return resolve(path, ...way.result.value.split('/').slice(1).fill('..'));
}

/** The path of the file that a page holds under this name, for files that came by dragging. */
export async function pathOfDropped(
  connection: BrowserConnection,
  targetId: string,
  name: string,
): Promise<string | undefined> {
  const { sessionId } = await connection.send('Target.attachToTarget', { targetId, flatten: true });
  try {
    return await pathOf(connection, sessionId, `globalThis[${JSON.stringify(name)}]`);
  } finally {
    await connection.send('Target.detachFromTarget', { sessionId });
  }
}
