import { cloneDeep } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { ElementRecord } from '@/canvas/model/record';
import { v4 } from '@/platform/uuid';
import { CacheProjectManager, toFileName } from './cache-project-manager';
import type { Row } from './cloud-database';
import type { StoredPart } from './write-in-parts';

const LONGEST_INLINE = 15000;
const RESOURCE_FIELDS = ['base64', 'dPath'] as const;
/** Nothing of it is escaped in JSON. */
const PLAIN_PICTURE = /^data:[\w/+.-]+;base64,/;
const RESOURCE_FILE = /^[\w-]+\/[\w-]+\.akvx$/;

export interface AssetEntry {
  id: string;
  name: string;
  format: string;
  size: number;
  url: string;
  /** The local copy. */
  content?: string;
}

export interface CanvasAssets {
  canvasId: string;
  displays: AssetEntry[];
}

export interface CloudProjectData {
  project: Row;
  canvasList: Row[];
  processingParamsList?: Row[] | null;
  assetsList?: Row[] | null;
}

interface MapForm {
  dataType: 'Map';
  value: [string, any][];
}
const toMapForm = (value: [string, any][]): MapForm => ({ dataType: 'Map', value });
const isMapForm = (value: any): value is MapForm => value?.dataType === 'Map' && Array.isArray(value.value);

interface StoredText {
  text: string;
  projectId: string;
  /** Nothing when it couldn't be written. */
  reference: Promise<string | undefined>;
}
/** The texts that were last given to the recovery folder, by element: unchanged ones aren't written again. */
const stored = new Map<string, StoredText>();

/** Turns a project into the records that its copy consists of, and back. */
export class CloudFileParser {
  static isResourceOversize(value: unknown): value is string {
    return typeof value === 'string' && value.length > LONGEST_INLINE;
  }
  static isRemoteResource(value: unknown): value is string {
    return typeof value === 'string' && /^https?:/i.test(value);
  }
  /** A file of ours; path data such as "M0.5 0L10 10" is none. */
  static isCustomerFile(value: unknown): value is string {
    return typeof value === 'string' && value.length < 300 && RESOURCE_FILE.test(value);
  }
  /** The name of a file in the project's folder. */
  static isLocalResource(value: unknown): value is string {
    if (typeof value !== 'string' || value.length > 300 || /^(?:http|data:)/i.test(value)) return false;
    return value.includes('.') && !value.includes('\n');
  }

  /** A large picture or path goes into a file of its own. When that fails it stays where it is. */
  static async handleOSizeResInDisplay(
    record: ElementRecord,
    projectId: string,
  ): Promise<{ displayData: ElementRecord; asset?: AssetEntry }> {
    const field = RESOURCE_FIELDS.find(key => this.isResourceOversize(record[key]));
    if (!field || !record.id) return { displayData: record };
    const text = record[field] as string;
    const { id } = record;
    const reference = await this.#store(projectId, id, field, text).reference;
    if (!reference) return { displayData: record };
    const asset = { id, name: id, format: '.akvx', size: text.length, url: '', content: reference };
    return { displayData: { ...record, [field]: reference }, asset };
  }

  static #store(projectId: string, id: string, field: string, text: string): StoredText {
    const known = stored.get(id);
    if (known?.text === text && known.projectId === projectId) return known;
    const writing = CacheProjectManager.writeResource(projectId, id, { [field]: text });
    const entry: StoredText = { text, projectId, reference: writing };
    stored.set(id, entry);
    void writing.then(reference => {
      if (!reference && stored.get(id) === entry) stored.delete(id);
    });
    return entry;
  }

  /** The member `base64` of a large picture, taken from the recovery folder, where the picture is or comes now. */
  static takeStoredPicture({ id, base64 }: ElementRecord, projectId: string): StoredPart | undefined {
    if (!id || !PLAIN_PICTURE.test(base64.slice(0, 100))) return undefined;
    return async file => {
      const entry = this.#store(projectId, id, 'base64', base64);
      const reference = await entry.reference;
      const isCurrent = () => stored.get(id) === entry;
      if (!reference) throw new Error('The picture could not be stored.');
      return CacheProjectManager.appendMember(file, reference, 'base64', base64.length, isCurrent);
    };
  }

  static forgetResources(ids: Iterable<string>): void {
    for (const id of ids) stored.delete(id);
  }

  /** The canvas's record with everything large in files of its own. */
  static async moveResources(
    canvas: CanvasRecord,
    projectId: string,
  ): Promise<{ canvas: CanvasRecord; assets: CanvasAssets }> {
    const { batchData, ...rest } = canvas;
    const displays: ElementRecord[] = [];
    const assets: AssetEntry[] = [];
    for (const record of canvas.displays ?? []) {
      const { displayData, asset } = await this.handleOSizeResInDisplay(record, projectId);
      displays.push(displayData);
      if (asset) assets.push(asset);
    }
    const copy = cloneDeep(batchData) as Record<string, any> | undefined;
    assets.push(...(await this.handleBatchTemp(copy, projectId)));
    const extendInfo = { ...canvas.extendInfo, ...(copy && { batchData: copy }) };
    return { canvas: { ...rest, displays, extendInfo }, assets: { canvasId: canvas.id, displays: assets } };
  }

  static async handleBatchTemp(batchData: Record<string, any> | undefined, projectId: string): Promise<AssetEntry[]> {
    const entries: AssetEntry[] = [];
    for (const source of Object.values(batchData?.importData ?? {}) as { data?: any[] }[])
      for (const item of source.data ?? []) {
        const field = item.sourceData?.base64 ? 'base64' : 'svg';
        const value: unknown = item.sourceData?.[field];
        item.resourceId ??= v4();
        if (!this.isResourceOversize(value)) continue;
        const reference = await CacheProjectManager.writeResource(projectId, item.resourceId, value);
        if (!reference) continue;
        item.sourceData[field] = reference;
        const name = CacheProjectManager.batchTempPreTag + item.resourceId;
        entries.push({ id: item.resourceId, name, format: '.akvx', size: value.length, url: '', content: reference });
      }
    return entries;
  }

  // ---- back to a document

  static async assemble(
    data: CloudProjectData,
    options: { stableLocal?: boolean; setToExtraChannelsMap?: (id: string, reference: string) => void } = {},
  ): Promise<{ parseData: any; updateAssets: CanvasAssets[] }> {
    const { project, canvasList, processingParamsList } = data;
    const updateAssets: CanvasAssets[] = [];
    const canvas: CanvasRecord[] = [];
    for (const stored of canvasList) {
      const { keyId: _key, createTime: _created, updateTime: _updated, ...row } = stored;
      const displays = await Promise.all(
        (row.displays ?? []).map((record: ElementRecord) => this.#resolve(record, project.id, options)),
      );
      const { batchData = {}, ...extendInfo } = row.extendInfo ?? {};
      if (batchData.importData) {
        await this.#resolveBatch(batchData, project.id, options.stableLocal ?? true);
        updateAssets.push({ canvasId: row.id, displays: [] });
      }
      canvas.push({ ...(row as CanvasRecord), displays, extendInfo, batchData });
    }
    const { extId = '', extName, ...device } = project.deviceInfo ?? {};
    const parameters = (processingParamsList ?? []).map(row => {
      const { canvasId, keyId: _key, createTime: _created, updateTime: _updated, displays, ...rest } = row;
      return [canvasId, { ...rest, displays: toMapForm(displays ?? []) }] as [string, unknown];
    });
    const parseData = {
      canvasId: project.selectedCanvasId,
      canvas,
      extId,
      extName,
      device: {
        ...{ id: '', power: 0, materialList: [], materialTypeList: [], customProjectData: {} },
        ...device,
        data: toMapForm(parameters),
      },
      version: project.appVersion,
      created: project.cloudCreatedAt ?? project.extendInfo?.created,
      modify: project.cloudSyncTime ?? project.extendInfo?.modify,
      ua: project.ua,
      meta: project.meta,
      cover: await this.#resolveCover(project.coverImage),
      minRequiredVersion: project.minRequiredVersion,
      ...project.extendInfo?.others,
    };
    return { parseData, updateAssets };
  }

  static async #resolveCover(cover: unknown): Promise<unknown> {
    if (!this.isRemoteResource(cover)) return cover;
    return this.remoteUrlToBase64(cover).catch(() => cover);
  }

  static async #resolve(
    stored: ElementRecord,
    projectId: string,
    options: { stableLocal?: boolean; setToExtraChannelsMap?: (id: string, reference: string) => void },
  ): Promise<ElementRecord> {
    const record = { ...stored };
    for (const field of RESOURCE_FIELDS)
      try {
        record[field] = await this.#resolveValue(record[field], field, projectId, record.id ?? '', options.stableLocal);
      } catch (error) {
        console.warn('=> project records: resource', record.id, error);
      }
    for (const field of RESOURCE_FIELDS) if (record[field] === undefined) delete record[field];
    const reference: unknown = record.extraChannels;
    if (this.isRemoteResource(reference))
      try {
        record.extraChannels = await this.fetchExtraChannels(reference);
        if (record.extraChannels?.id) options.setToExtraChannelsMap?.(record.extraChannels.id, reference);
      } catch (error) {
        console.warn('=> project records: channels', record.id, error);
      }
    return record;
  }

  static async #resolveValue(
    value: unknown,
    field: 'base64' | 'dPath',
    projectId: string,
    id: string,
    stableLocal = true,
  ): Promise<any> {
    if (this.isCustomerFile(value)) {
      // Never a file of another project, whatever the record says.
      const file = value.split('/')[1]!;
      const content = await CacheProjectManager.readStableResource<Record<string, string>>(`${projectId}/${file}`);
      const text = content?.[field];
      if (text && file === `${await toFileName(id)}.akvx`)
        stored.set(id, { text, projectId, reference: Promise.resolve(`${projectId}/${file}`) });
      return text ?? value;
    }
    if (this.isRemoteResource(value)) {
      const content = field === 'base64' ? { base64: await this.remoteUrlToBase64(value) } : await fetchJson(value);
      if (stableLocal) await CacheProjectManager.writeResource(projectId, id, content);
      return content[field];
    }
    if (field === 'base64' && this.isLocalResource(value)) {
      const { file } = await CacheProjectManager.getOriginFile(projectId, value);
      return file ? toDataUrl(file) : value;
    }
    return value;
  }

  static async #resolveBatch(batchData: any, projectId: string, stableLocal: boolean): Promise<void> {
    for (const source of Object.values(batchData.importData) as { data?: any[] }[])
      for (const item of source.data ?? []) {
        const field = item.sourceData?.base64 ? 'base64' : 'svg';
        const value: unknown = item.sourceData?.[field];
        try {
          if (this.isCustomerFile(value)) {
            const file = `${projectId}/${value.split('/')[1]}`;
            item.sourceData[field] = (await CacheProjectManager.readStableResource(file)) ?? value;
          } else if (this.isRemoteResource(value)) {
            const content = await fetchJson(value);
            item.sourceData[field] = content[field];
            if (stableLocal) await CacheProjectManager.writeResource(projectId, item.resourceId, content[field]);
          }
        } catch (error) {
          console.warn('=> project records: batch resource', item.resourceId, error);
        }
      }
  }

  /** The device's parameters become maps. */
  static convertKVXDataToMap<Document extends { device?: { data?: any } }>(document: Document): Document {
    const data: unknown = document.device?.data;
    if (!isMapForm(data)) return document;
    const entries = data.value.map(([canvasId, parameters]): [string, unknown] => [
      canvasId,
      isMapForm(parameters?.displays) ? { ...parameters, displays: new Map(parameters.displays.value) } : parameters,
    ]);
    return { ...document, device: { ...document.device, data: new Map(entries) } };
  }

  static async fetchExtraChannels(url: string): Promise<any> {
    const content: unknown = await fetchJson(url);
    return typeof content === 'string' ? JSON.parse(content) : content;
  }

  static async remoteUrlToBase64(url: string): Promise<string> {
    return toDataUrl(await (await fetchOk(url)).blob());
  }
}

async function fetchOk(url: string): Promise<Response> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`HTTP error! status: ${response.status}`);
  return response;
}
const fetchJson = async (url: string): Promise<any> => (await fetchOk(url)).json();

function toDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('The picture can’t be read.'));
    reader.readAsDataURL(blob);
  });
}
