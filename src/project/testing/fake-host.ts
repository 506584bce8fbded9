import 'fake-indexeddb/auto';
import type { HxApi } from '@/bridge/types';
import { createPathRules } from '@/protocol/paths';

/**
 * A host without a disk: import this before anything else of the pages. Files are a map that tests look into; a failing
 * disk is a function that throws.
 */
export const files = new Map<string, string | Uint8Array>();
export const messages: { event: string; data: any }[] = [];
export const host = {
  beforeWrite: (_path: string): unknown => undefined,
  answer: (_event: string, _data: any): unknown => undefined,
  /** When all files were changed. */
  changedAt: 0,
  /** Files whose content went into others without passing the page. */
  appended: [] as string[],
};

const DATA = '/data';
const path = createPathRules(false);
const dataPath = (relative: string) => `${DATA}/${relative}`;
const isBelow = (folder: string) => (name: string) => name.startsWith(`${folder}/`);

async function write(file: string, content: string | ArrayBuffer | ArrayBufferView): Promise<void> {
  await host.beforeWrite(file);
  if (typeof content === 'string') files.set(file, content);
  else files.set(file, ArrayBuffer.isView(content) ? new Uint8Array(content.buffer.slice(0)) : new Uint8Array(content));
}

const textOf = (content: string | Uint8Array) =>
  typeof content === 'string' ? content : new TextDecoder().decode(content);

function read(file: string): string {
  const content = files.get(file);
  if (content === undefined) throw 'file is not exists.';
  return textOf(content);
}

const remove = (folder: string) => [...files.keys()].filter(isBelow(folder)).forEach(name => files.delete(name));

const api = {
  version: '2.5.0',
  appDataPath: DATA,
  path,
  getOsPlatform: () => 'linux',
  getFontPaths: async () => [],
  logger: { takes: () => false, emit: () => undefined },
  localFileUrl: (file: string) => `http://localhost/files${file}`,
  async postMessageToMain(target: string, data: unknown) {
    const event = target.split(':')[1];
    messages.push({ event, data });
    return host.answer(event, data);
  },
  async postMessageToAllView(data: { eventName?: string }) {
    messages.push({ event: data.eventName ?? '', data });
  },
  fs: {
    ensureDir: async (folder: string) => void files.set(`${folder}/.folder`, ''),
    /** All folders exist. */
    stat: async (file: string) => ({
      size: path.extname(file) ? read(file).length : 0,
      mtimeMs: host.changedAt,
      mode: 0o644,
    }),
  },
  fileHelper: {
    appDataDir: DATA,
    calculateMd5: async (file: string) => read(file),
    exists: (file: string) => files.has(file) || [...files.keys()].some(isBelow(file)),
    read2Str: async (file: string) => read(file),
    async exactWriteFile(name: string, content: string | Uint8Array, { flag = 'w' } = {}) {
      const file = dataPath(name);
      await write(file, flag === 'a' ? read(file) + textOf(content) : content);
    },
    async writePictureText(name: string, picture: Blob) {
      const { readContentText } = await import('@/platform/files/read-file');
      await write(dataPath(name), JSON.stringify(await readContentText(picture)));
    },
    async appendFile(name: string, from: string, { size, margin }: { size: number; margin: number }) {
      const text = read(dataPath(from));
      if (text.length !== size) throw new Error('changed');
      host.appended.push(from);
      await write(dataPath(name), read(dataPath(name)) + text.slice(margin, size - margin));
    },
    readProcessParam: async (name: string): Promise<unknown> => JSON.parse(read(dataPath(name))),
    writeProcessParam: (text: string, name: string) => write(dataPath(name), text),
    copy: async (from: string, to: string) => void files.set(to, files.get(from)!),
    async saveLargeFile(name: string, file: string, _isAbsolute: boolean, options: object) {
      return api.fileHelper.save(file, read(dataPath(name)), options);
    },
    async save(file: string, content: string, { saveAs = false, save = {} as { defaultPath?: string } } = {}) {
      const target = saveAs || !file.includes('/') ? ((await host.answer('saveDialog', save)) as string) : file;
      if (!target) throw 'CANCEL';
      await write(target, content);
      return target;
    },
    async rename(file: string, name: string) {
      const target = path.join(path.dirname(file), name + path.extname(file));
      if (files.has(target)) throw new Error('exists');
      if (files.has(file)) files.set(target, files.get(file)!);
      files.delete(file);
      return target;
    },
    getCacheFiles(folder: string) {
      const base = dataPath(folder);
      const names = [...files.keys()].filter(isBelow(base)).map(name => name.slice(base.length + 1).split('/')[0]);
      return [...new Set(names)].filter(name => name !== '.folder');
    },
    removeProjectDirSync: (folder: string, sub = '') => remove(dataPath(sub ? `${folder}/${sub}` : folder)),
    removeFile: async (file: string) => files.delete(dataPath(file)),
    getFileSize: async (file: string) => read(file).length,
  },
};
Object.assign(globalThis, { HxApi: api as unknown as HxApi, $rpcClient: { sendSync: () => ({}) } });
