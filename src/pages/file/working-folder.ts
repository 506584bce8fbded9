/** The folder that the user picked once: the browser keeps its handle across runs. */
const [DATABASE, STORE, KEY] = ['FileSystemDB', 'directories', 'workingDirectory'];

const settle = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error as Error);
  });

async function open(mode: IDBTransactionMode): Promise<IDBObjectStore> {
  const opening = indexedDB.open(DATABASE, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
  return (await settle(opening)).transaction(STORE, mode).objectStore(STORE);
}

type Mode = 'read' | 'readwrite';
/** What the page's types don't know yet. */
type Handle = FileSystemHandle & { requestPermission(options: { mode: Mode }): Promise<PermissionState> };
type Picker = (options: { id: string }) => Promise<FileSystemDirectoryHandle>;

async function allow(handle: FileSystemHandle, mode: Mode): Promise<void> {
  if ((await (handle as Handle).requestPermission({ mode })) !== 'granted')
    throw new Error(`没有权限: ${handle.name} (${mode})`);
}

export async function pickFolder(): Promise<FileSystemDirectoryHandle> {
  const { showDirectoryPicker } = window as unknown as { showDirectoryPicker: Picker };
  const folder = await showDirectoryPicker({ id: 'gcode' });
  await settle((await open('readwrite')).put(folder, KEY));
  return folder;
}

/** The known folder, as soon as the user allows it; otherwise one that is picked now. */
export async function getFolder(): Promise<FileSystemDirectoryHandle> {
  const known = (await settle((await open('readonly')).get(KEY))) as FileSystemDirectoryHandle | undefined;
  if (!known) return pickFolder();
  await allow(known, 'read');
  return known;
}

export async function writeText(folder: FileSystemDirectoryHandle, name: string, text: string): Promise<void> {
  const start = performance.now();
  const file = await folder.getFileHandle(name, { create: true });
  await allow(file, 'readwrite');
  const stream = await file.createWritable();
  await stream.write(text);
  await stream.close();
  console.log('=> write', name, `${Math.round(performance.now() - start)} ms`);
}
