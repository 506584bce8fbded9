import { appDataPath, fileHelper } from '../bridge';

/** Where a file lies that the user has dropped; nothing when it has no place on a disk, or in a plain browser. */
export async function pathOfFile(file: File): Promise<string | undefined> {
  const { path } = file as File & { path?: string };
  if (path || typeof $rpcClient === 'undefined') return path || undefined;
  // The host looks at it from outside: pages aren't told.
  const name = `file-${crypto.randomUUID()}`;
  Object.defineProperty(globalThis, name, { value: file, configurable: true });
  try {
    return await $rpcClient.invoke('PATH_OF_FILE', name);
  } catch {
    return undefined;
  } finally {
    Reflect.deleteProperty(globalThis, name);
  }
}

/** The same, with a copy of the file where it has no place of its own. */
export async function placeOfFile(file: File): Promise<string> {
  const path = await pathOfFile(file);
  if (path) return path;
  const copy = `${appDataPath}/temp/${crypto.randomUUID()}/${file.name}`;
  await fileHelper.write(copy, await file.arrayBuffer());
  return copy;
}
