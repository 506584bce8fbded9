import type { ElementRecord } from '@/canvas/model/record';
import { getKVXStorage } from '@/platform/services/environment';
import { HOST_PATHS } from '@/protocol/shell';
import { isSilence } from '@/protocol/silent-drives';
import { CacheProjectManager, toCellFile, toFileName } from './copy-folders';
import type { AssetEntry, ProjectRecords } from './copy-records';
import { fetchJsonObject, remoteUrlToBase64, toDataUrl } from './fetch-object';
import { hashText } from './hash-text';
import { inParallel } from './in-parallel';
import { batchCellsOf, isCustomerFile, isLocalResource, isRemoteResource, RESOURCE_FIELDS } from './resource-rules';
import { extraChannelsMap, noteStored } from './stored-resources';

const MOST_AT_ONCE = 10;

export interface ReadOptions {
  /** Keeps what comes from the storage in the project's recovery folder. */
  stableLocal?: boolean;
  /** Rejects when anything can't be had; otherwise it keeps its address. */
  isWhole?: boolean;
  /** Pictures and drawings of batch tables come as files. */
  asFiles?: boolean;
}

const hostOf = (address: unknown): string[] =>
  isRemoteResource(address) && URL.canParse(address) ? [new URL(address).host] : [];

/** Brings back what was moved out of a project's records. */
export class ResourceReader {
  readonly #assets: ReadonlyMap<string, AssetEntry>;
  /** Where the storage has what was moved there. */
  readonly #hosts: ReadonlySet<string>;

  /** `known`: other addresses that lead into the storage. */
  constructor(
    private readonly projectId: string,
    assetsList: ProjectRecords['assetsList'],
    known: readonly unknown[],
    private readonly options: ReadOptions = {},
  ) {
    const entries = (assetsList ?? []).flatMap(({ displays }) => (displays ?? []) as AssetEntry[]);
    this.#assets = new Map(entries.map(entry => [entry.id, entry]));
    this.#hosts = new Set([...entries.map(({ url }) => url), ...known, getKVXStorage()].flatMap(hostOf));
  }

  /**
   * Any other address comes from the file that the project once was. Whoever wrote it would get what only this computer can
   * reach there, as soon as they have the project back.
   */
  #isStored(reference: unknown): reference is string {
    return hostOf(reference).some(host => this.#hosts.has(host));
  }

  async readElement(stored: ElementRecord): Promise<ElementRecord> {
    const record = { ...stored };
    const { id = '' } = record;
    for (const field of RESOURCE_FIELDS) {
      if (record[field] === undefined) continue;
      await this.#attempt(id, async () => {
        record[field] = await this.#readText(record[field], field, id);
      });
    }
    const reference: unknown = record.extraChannels;
    if (this.#isStored(reference))
      await this.#attempt(id, async () => {
        record.extraChannels = await fetchJsonObject(reference);
        extraChannelsMap.set(await hashText(JSON.stringify(record.extraChannels)), reference);
      });
    return record;
  }

  async readBatch(batchData: any): Promise<void> {
    await inParallel([...batchCellsOf(batchData)], MOST_AT_ONCE, async ({ cell, field }) => {
      const id = cell.resourceId ?? '';
      const value = cell.sourceData![field];
      await this.#attempt(id, async () => {
        const file = this.options.asFiles && isCustomerFile(value) ? await this.#readCell(value, id) : undefined;
        cell.sourceData![field] = file ?? (await this.#readText(value, field, id, false));
      });
    });
  }

  /** Hundreds of photos would fill the page as texts, and hold up the connection to the host. */
  async #readCell(reference: string, id: string): Promise<Blob | undefined> {
    const file = reference.split('/')[1];
    const reading = this.#cellFiles.get(file) ?? CacheProjectManager.readStableFile(this.projectId, file);
    this.#cellFiles.set(file, reading);
    const content = await reading;
    if (content) this.#note(id, file, content);
    return content;
  }
  /** Rows that were copied share theirs. */
  readonly #cellFiles = new Map<string, Promise<Blob | undefined>>();

  async readCover(cover: unknown): Promise<unknown> {
    return this.#isStored(cover) ? remoteUrlToBase64(cover).catch(() => cover) : cover;
  }

  async #attempt(id: string, read: () => Promise<void>): Promise<void> {
    try {
      await read();
    } catch (error) {
      if (this.options.isWhole || isSilence(error)) throw error;
      console.warn('=> project records: resource', id, error);
    }
  }

  /** The text of an element stands in its file below its name, that of a table cell alone. */
  async #readText(value: unknown, field: 'base64' | 'dPath' | 'svg', id: string, isNamed = true): Promise<any> {
    if (isCustomerFile(value)) return this.#readFile(value, field, id, isNamed);
    if (this.#isStored(value)) return this.#readObject(value, field, id, isNamed);
    if (field === 'base64' && isNamed && isLocalResource(value)) {
      const { file } = await CacheProjectManager.getOriginFile(this.projectId, value);
      return file ? toDataUrl(file) : value;
    }
    return value;
  }

  async #readFile(reference: string, field: string, id: string, isNamed: boolean): Promise<string> {
    const { projectId } = this;
    // Never a file of another project, whatever the record says.
    const file = reference.split('/')[1];
    const content = await CacheProjectManager.readStableResource<any>(`${projectId}/${file}`);
    const text: unknown = isNamed ? content?.[field] : content;
    if (typeof text !== 'string' || !text) {
      if (this.options.isWhole) throw new Error(`"${reference}" can't be read.`);
      // A table's own cache may have it. An element is kept without it, and nobody looks for the file again.
      return isNamed ? HOST_PATHS.gone + file : reference;
    }
    if (file === `${await toFileName(id)}.akvx`) this.#note(id, file, text);
    return text;
  }

  #note(id: string, file: string, text: string | Blob): void {
    const { projectId } = this;
    const { url, hash } = this.#assets.get(id) ?? {};
    noteStored(id, {
      text,
      projectId,
      reference: Promise.resolve(`${projectId}/${file}`),
      known: url && hash ? { url, hash } : undefined,
    });
  }

  async #readObject(url: string, field: string, id: string, isNamed: boolean): Promise<string | Blob> {
    const { projectId } = this;
    const isPicture = isNamed && field === 'base64';
    const text = isPicture ? await remoteUrlToBase64(url) : (await fetchJsonObject<Record<string, string>>(url))[field];
    if (!text) throw new Error(`The storage has no "${field}" there.`);
    if (this.options.stableLocal === false) return text;
    const reference = CacheProjectManager.writeResource(projectId, id, isNamed ? { [field]: text } : text);
    const { size = text.length, format: contentType = '' } = this.#assets.get(id) ?? {};
    // What the project goes on with is what the storage has: another one would be sent there again.
    const content = !isNamed && this.options.asFiles ? toCellFile(text, id) : text;
    if (await reference) noteStored(id, { text: content, projectId, reference, sent: { url, size, contentType } });
    return content;
  }
}
