import { appDataPath, fileHelper, fs, makeFilePath } from '@/platform/bridge';
import { parseObject, stringifyObject } from '@/platform/files/map-json';
import { base64ToFile } from '@/platform/files/address-to-file';
import { readContentText } from '@/platform/files/read-file';
import { isSilence } from '@/protocol/silent-drives';
import { COPIES, copyFiles } from './copy-files';
import { hashText } from './hash-text';
import { BATCH_PREFIX } from './resource-rules';
import { DroppedTask, SerialQueue } from './serial-queue';
import { jsonPiecesOf, toBytes, writeInParts } from './write-in-parts';

const PLAIN_NAME = /^[\w-]{1,120}$/;

/** Ids come from opened documents: one that is no plain name is replaced by its hash. */
export async function toFileName(id: string): Promise<string> {
  return PLAIN_NAME.test(id) ? id : hashText(id);
}

/** The picture or drawing that a cell of a table shows, of the text that is stored. */
export const toCellFile = (text: string, name: string): Blob =>
  text.startsWith('data:image/') ? base64ToFile(text, name) : new Blob([text], { type: 'image/svg+xml' });

const LONG_TEXT = 1 << 17;

function* resourcePieces(content: string | Record<string, string>): Generator<string> {
  if (typeof content === 'string') {
    yield* jsonPiecesOf(content);
    return;
  }
  let separator = '{';
  for (const [key, text] of Object.entries(content)) {
    yield `${separator}${JSON.stringify(key)}:`;
    yield* jsonPiecesOf(text);
    separator = ',';
  }
  yield '}';
}

const isPicture = ({ type }: Blob) => type.startsWith('image/') && type !== 'image/svg+xml';

const isSafeId = (projectId: string) => PLAIN_NAME.test(projectId);

const partsOf = (name: string): [string, string] => {
  const [folder = '', ...rest] = name.split('/');
  return [folder, rest.join('/')];
};

/**
 * The recovery folders: one for each open project, with the pictures and paths that are too large for its records.
 * A folder that is left over at the next start belongs to a project that wasn't closed.
 */
export class CacheProjectManager {
  static readonly batchTempPreTag = BATCH_PREFIX;
  static readonly metaFileName = 'meta.json';
  static readonly staticResourceExt = '.akvx';
  static readonly projectNameDefaultSuffix = '_recovered';
  static readonly assertQueue = new SerialQueue();

  /** Without it the next start doesn't find the project. */
  static async createProjectDir(projectId: string): Promise<void> {
    if (fileHelper && isSafeId(projectId)) await fs.ensureDir(this.getProjectCacheAbsPath(projectId));
  }

  static stableResourcesName(name: string): string {
    return name + this.staticResourceExt;
  }

  /** For work whose outcome no caller waits for: the log tells when it fails. */
  static async #inTurn(task: () => unknown): Promise<void> {
    try {
      await this.assertQueue.push(task);
    } catch (error) {
      if (!(error instanceof DroppedTask)) console.error('=> project copy', error);
    }
  }

  /** Gives the file's name at once; the file is written in its turn. */
  static saveStaticResource(name: string, content: unknown, overwrite = true): string {
    const fileName = this.stableResourcesName(name);
    const [folder, file] = partsOf(fileName);
    void this.#inTurn(async () => {
      if (overwrite || !(await copyFiles.exists(folder, file)))
        await copyFiles.write(folder, file, JSON.stringify(content));
    });
    return fileName;
  }

  /** Where a resource lies as soon as it is written. */
  static async placeOf(projectId: string, id: string): Promise<string> {
    return `${projectId}/${this.stableResourcesName(await toFileName(id))}`;
  }

  /**
   * Gives the file's name when it is safely written. Long texts go to the disk piece by piece; of a picture or drawing
   * the file gets the text.
   */
  static async writeResource(
    projectId: string,
    id: string,
    given: string | Record<string, string> | Blob,
  ): Promise<string | undefined> {
    if (!fileHelper || !isSafeId(projectId)) return undefined;
    const place = await this.placeOf(projectId, id);
    const [, file] = partsOf(place);
    const write = async (): Promise<boolean> => {
      if (given instanceof Blob && isPicture(given)) return copyFiles.writePicture(projectId, file, given);
      const content = given instanceof Blob ? await readContentText(given) : given;
      const texts = typeof content === 'string' ? [content] : Object.values(content);
      if (texts.every(text => typeof text !== 'string' || text.length < LONG_TEXT))
        return copyFiles.write(projectId, file, JSON.stringify(content));
      const { file: part } = await writeInParts(toBytes(resourcePieces(content)));
      try {
        await fileHelper.copy(`${appDataPath}/${part}`, copyFiles.fullPath(projectId, file));
      } finally {
        await fileHelper.removeFile(part);
      }
      return true;
    };
    try {
      return (await this.assertQueue.push(write)) ? place : undefined;
    } catch (error) {
      console.warn('=> project copy: resource', id, error);
      return undefined;
    }
  }

  /**
   * Adds the only member of a resource file to another file of the data folder, name and all. Its turn among the writes
   * makes sure that nobody changes the resource meanwhile; one that has another length than the text isn't taken.
   */
  static appendMember(
    to: string,
    resource: string,
    member: string,
    length: number,
    isCurrent: () => boolean,
  ): Promise<number> {
    const size = JSON.stringify({ [member]: '' }).length + length;
    return this.assertQueue.push(async () => {
      if (!isCurrent()) throw new Error(`"${resource}" has changed.`);
      await fileHelper.appendFile(to, `${COPIES}/${resource}`, { size, margin: 1 });
      return size - 2;
    });
  }

  /** Adds a resource file that holds nothing but a text, whose characters all are one byte long. */
  static appendText(to: string, resource: string, length: number): Promise<number> {
    const size = length + 2;
    return this.assertQueue.push(async () => {
      await fileHelper.appendFile(to, `${COPIES}/${resource}`, { size, margin: 0 });
      return size;
    });
  }

  static async readStableResource<Content = any>(fileName: string): Promise<Content | undefined> {
    try {
      const text = await copyFiles.readText(...partsOf(fileName));
      return text === null ? undefined : (JSON.parse(text) as Content);
    } catch (error) {
      if (isSilence(error)) throw error;
      return undefined;
    }
  }

  /** The picture or drawing whose text a resource file holds. */
  static async readStableFile(projectId: string, file: string): Promise<Blob | undefined> {
    try {
      const response = await fetch(makeFilePath(copyFiles.fullPath(projectId, file)));
      const text: unknown = response.ok ? await response.json() : undefined;
      return typeof text === 'string' ? toCellFile(text, file) : undefined;
    } catch {
      return undefined;
    }
  }

  static pushWriteTask(fileName: string, content: string | ArrayBuffer): void {
    const [folder, file] = partsOf(fileName);
    void this.#inTurn(() => copyFiles.write(folder, file, content));
  }
  static writeAssetsQueue(fileName: string, content: string | ArrayBuffer): void {
    this.pushWriteTask(fileName, content);
  }

  static writeMetaFile(folder: string, data: unknown): void {
    this.pushWriteTask(`${folder}/${this.metaFileName}`, typeof data === 'string' ? data : stringifyObject(data));
  }

  static async fetchMetaFile<Data = any>(folder: string): Promise<Data | null> {
    try {
      const text = await copyFiles.readText(folder, this.metaFileName);
      return text ? parseObject<Data>(text) : null;
    } catch {
      return null;
    }
  }

  /** The file whose name holds the key, unless it is a resource of ours. */
  static async getOriginFile(projectId: string, key: string): Promise<{ file: File | null; absPath: string }> {
    const nothing = { file: null, absPath: '' };
    if (!fileHelper || !isSafeId(projectId) || !key || /[\\/]/.test(key)) return nothing;
    const name = (await this.getCacheFiles(projectId)).find(entry => entry.includes(key));
    if (!name) return nothing;
    const absPath = copyFiles.fullPath(projectId, name);
    if (name.endsWith(this.staticResourceExt)) return { file: null, absPath };
    try {
      const type = name.split('.').pop() ?? '';
      return { file: new File([await fileHelper.read2Buffer(absPath)], name, { type }), absPath };
    } catch {
      return nothing;
    }
  }

  static async getCacheFiles(folder?: string): Promise<string[]> {
    return (await copyFiles.exists(folder ?? '')) ? copyFiles.list(folder) : [];
  }

  static async fetchProjectCachePaths(): Promise<string[]> {
    const folders = (await this.getCacheFiles()).filter(name => !name.includes('.'));
    return folders.map(name => this.getProjectCacheAbsPath(name));
  }

  static async hasProjectCache(): Promise<boolean> {
    return (await this.fetchProjectCachePaths()).length > 0;
  }

  static getProjectCacheAbsPath(projectId: string): string {
    return fileHelper ? `${appDataPath}/${COPIES}/${projectId}` : '';
  }

  static clearQueue(): void {
    this.assertQueue.clear();
  }

  /** Removes the folder of one project; without an id, nothing. */
  static async clearCacheDir(projectId: string): Promise<void> {
    if (!fileHelper || !isSafeId(projectId)) return;
    this.clearQueue();
    await this.#inTurn(() => fileHelper.removeProjectDirSync(COPIES, projectId));
  }

  /** Removes the folders of all projects: the user doesn't want them back. */
  static async clearAll(): Promise<void> {
    if (!fileHelper) return;
    this.clearQueue();
    await this.#inTurn(() => fileHelper.removeProjectDirSync(COPIES));
  }
}
