import { omit, pick } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { ElementRecord } from '@/canvas/model/record';
import { getKVXStorage } from '@/platform/services/environment';
import { isSilence } from '@/protocol/silent-drives';
import { CacheProjectManager, toCellFile, toFileName } from './copy-folders';
import type { AssetEntry, CanvasAssets, ProjectRecords } from './copy-records';
import { fetchJsonObject, remoteUrlToBase64, toDataUrl } from './fetch-object';
import { hashText } from './hash-text';
import { inParallel } from './in-parallel';
import { batchCellsOf, isCustomerFile, isLocalResource, isRemoteResource, RESOURCE_FIELDS } from './resource-rules';
import { extraChannelsMap, noteStored } from './stored-resources';

const MOST_AT_ONCE = 10;

export interface AssembleOptions {
  /** Keeps what comes from the storage in the project's recovery folder. */
  stableLocal?: boolean;
  /** Rejects when anything can't be had; otherwise it keeps its address. */
  isWhole?: boolean;
  /** Pictures and drawings of batch tables come as files. */
  asFiles?: boolean;
}

const toMapForm = (value: [string, any][]) => ({ dataType: 'Map', value });

const originOf = (address: unknown): string[] =>
  isRemoteResource(address) && URL.canParse(address) ? [new URL(address).origin] : [];

/** Brings back what was moved out of a project's records. */
class ResourceReader {
  readonly #assets: ReadonlyMap<string, AssetEntry>;
  /** Where the storage has what was moved there. */
  readonly #origins: ReadonlySet<string>;

  constructor(
    { assetsList, project }: ProjectRecords,
    private readonly projectId: string,
    private readonly options: AssembleOptions,
  ) {
    const entries = (assetsList ?? []).flatMap(({ displays }) => (displays ?? []) as AssetEntry[]);
    this.#assets = new Map(entries.map(entry => [entry.id, entry]));
    const addresses = [...entries.map(({ url }) => url), project.coverImage, getKVXStorage()];
    this.#origins = new Set(addresses.flatMap(originOf));
  }

  /**
   * Any other address comes from the file that the project once was. Whoever wrote it would get what only this computer can
   * reach there, as soon as they have the project back.
   */
  #isStored(reference: unknown): reference is string {
    return originOf(reference).some(origin => this.#origins.has(origin));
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
      return reference;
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

/** In the project's order and with its titles. What it doesn't list any more isn't part of it. */
function listedCanvases({ project, canvasList }: ProjectRecords): ProjectRecords['canvasList'] {
  const list = project.canvasList as { id: string; title: string }[] | undefined;
  if (!list?.length) return canvasList;
  const canvases = new Map(canvasList.map(canvas => [canvas.id as string, canvas]));
  return list.flatMap(({ id, title }) => {
    const canvas = canvases.get(id);
    return canvas ? { ...canvas, title } : [];
  });
}

/** The document that a project's records stand for. */
export async function assembleProject(
  data: ProjectRecords,
  options: AssembleOptions = {},
): Promise<{ parseData: any; updateAssets: CanvasAssets[] }> {
  const { project, processingParamsList } = data;
  const resources = new ResourceReader(data, project.id as string, options);
  const updateAssets: CanvasAssets[] = [];
  const canvas: CanvasRecord[] = [];
  for (const stored of listedCanvases(data)) {
    const { keyId: _key, createTime: _created, updateTime: _updated, ...row } = stored;
    const records = (row.displays ?? []) as ElementRecord[];
    const displays = await inParallel(records, MOST_AT_ONCE, record => resources.readElement(record));
    const { batchData = {}, canvasMembers = [], ...extendInfo } = row.extendInfo ?? {};
    if (batchData.importData) {
      await resources.readBatch(batchData);
      updateAssets.push({ canvasId: row.id, displays: [] });
    }
    const members = pick(extendInfo, canvasMembers);
    const own = { displays, extendInfo: omit(extendInfo, canvasMembers), batchData };
    canvas.push({ ...members, ...(row as CanvasRecord), ...own });
  }
  const { extId = '', extName, ...device } = project.deviceInfo ?? {};
  const ids = new Set(canvas.map(({ id }) => id));
  const own = (processingParamsList ?? []).filter(({ canvasId }) => ids.has(canvasId as string));
  const parameters = own.map(row => {
    const { canvasId, keyId: _key, createTime: _created, updateTime: _updated, displays, ...rest } = row;
    return [canvasId, { ...rest, displays: toMapForm(displays ?? []) }] as [string, unknown];
  });
  const parseData = {
    canvasId: project.selectedCanvasId,
    canvas,
    extId,
    extName,
    device: {
      id: '',
      power: 0,
      materialList: [],
      materialTypeList: [],
      customProjectData: {},
      ...device,
      data: toMapForm(parameters),
    },
    version: project.appVersion,
    created: project.cloudCreatedAt ?? project.extendInfo?.created,
    modify: project.cloudSyncTime ?? project.extendInfo?.modify,
    ua: project.ua,
    meta: project.meta,
    cover: await resources.readCover(project.coverImage),
    minRequiredVersion: project.minRequiredVersion,
    ...project.extendInfo?.others,
  };
  return { parseData, updateAssets };
}
