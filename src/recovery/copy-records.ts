import { cloneDeep } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { ElementRecord } from '@/canvas/model/record';
import { readContentText } from '@/platform/files/read-file';
import { assembleProject } from './assemble-project';
import { CacheProjectManager } from './copy-folders';
import type { Row } from './copy-database';
import {
  BATCH_PREFIX,
  batchCellsOf,
  isCustomerFile,
  isLocalResource,
  isRemoteResource,
  isResourceOversize,
  RESOURCE_FIELDS,
} from './resource-rules';
import { findStored, findStoredFile, forgetStored, storeText, type StoredText } from './stored-resources';
import type { StoredPart } from './write-in-parts';

/** Nothing of it is escaped in JSON. */
const PLAIN_PICTURE = /^data:[\w/+.-]+;base64,/;

export interface AssetEntry {
  id: string;
  name: string;
  format: string;
  size: number;
  url: string;
  /** The local copy. */
  content?: string;
  /** Of the local copy when its content was sent to `url`. */
  hash?: string;
}

export interface CanvasAssets {
  canvasId: string;
  displays: AssetEntry[];
}

export interface ProjectRecords {
  project: Row;
  canvasList: Row[];
  processingParamsList?: Row[] | null;
  assetsList?: Row[] | null;
}

const isMapForm = (value: any): value is { dataType: 'Map'; value: [string, any][] } =>
  value?.dataType === 'Map' && Array.isArray(value.value);

export interface MoveOptions {
  /**
   * With this list, pictures of a batch table are named before they are on the disk. It gets an entry for each of them:
   * whether it has come to lie there.
   */
  onTheirWay?: Promise<boolean>[];
}

/** Turns a project into the records that its copy consists of, and back. */
export class CloudFileParser {
  static isResourceOversize = isResourceOversize;
  static isRemoteResource = isRemoteResource;
  static isCustomerFile = isCustomerFile;
  static isLocalResource = isLocalResource;

  /** A large picture or path goes into a file of its own. When that fails it stays where it is. */
  static async handleOSizeResInDisplay(
    record: ElementRecord,
    projectId: string,
  ): Promise<{ displayData: ElementRecord; asset?: AssetEntry }> {
    const field = RESOURCE_FIELDS.find(key => this.isResourceOversize(record[key]));
    if (!field || !record.id) return { displayData: record };
    const text = record[field] as string;
    const { id } = record;
    const entry = storeText(projectId, id, text, field);
    const reference = await entry.reference;
    if (!reference) return { displayData: record };
    return { displayData: { ...record, [field]: reference }, asset: toAsset(id, id, reference, entry) };
  }

  /**
   * The member `base64` of a large picture, taken from the recovery folder, where the picture is or comes now. Nothing
   * when the folder has another one of this element: that is newer than what is being saved, and nobody has it but the
   * copy.
   */
  static takeStoredPicture({ id, base64 }: ElementRecord, projectId: string): StoredPart | undefined {
    const isChanged = () => ![undefined, base64].includes(findStored(id!)?.text as string | undefined);
    if (!id || !PLAIN_PICTURE.test(base64.slice(0, 100)) || isChanged()) return undefined;
    return async file => {
      if (isChanged()) throw new Error('The picture was changed while it was saved.');
      const entry = storeText(projectId, id, base64, 'base64');
      const reference = await entry.reference;
      const isCurrent = () => findStored(id) === entry;
      if (!reference) throw new Error('The picture could not be stored.');
      return CacheProjectManager.appendMember(file, reference, 'base64', base64.length, isCurrent);
    };
  }

  static forgetResources(ids: Iterable<string>): void {
    forgetStored(ids);
  }

  /** The canvas's row, with everything large in files of its own. */
  static async moveResources(
    canvas: CanvasRecord,
    projectId: string,
    options?: MoveOptions,
  ): Promise<{ canvas: Row; assets: CanvasAssets }> {
    const { id, title, layerData = {}, groupData = {}, displays: records, extendInfo, batchData, ...others } = canvas;
    const displays: ElementRecord[] = [];
    const assets: AssetEntry[] = [];
    for (const record of records ?? []) {
      const { displayData, asset } = await this.handleOSizeResInDisplay(record, projectId);
      displays.push(displayData);
      if (asset) assets.push(asset);
    }
    const copy = cloneDeep(batchData) as Record<string, any> | undefined;
    assets.push(...(await this.handleBatchTemp(copy, projectId, options)));
    const names = Object.keys(others);
    const more = {
      ...extendInfo,
      ...(copy && { batchData: copy }),
      ...others,
      // They go back to where they were.
      ...(names.length && { canvasMembers: names }),
    };
    const row = { id, title, layerData, groupData, displays, extendInfo: more };
    return { canvas: row, assets: { canvasId: id, displays: assets } };
  }

  /** The row of a canvas's parameters. */
  static toParameterRow(canvasId: string, { displays, ...parameters }: Record<string, any>): Row {
    const pairs: unknown = displays instanceof Map ? [...(displays as Map<string, unknown>)] : (displays ?? []);
    return { mode: '', data: {}, extendInfo: {}, ...parameters, canvasId, displays: pairs };
  }

  static async handleBatchTemp(
    batchData: Record<string, any> | undefined,
    projectId: string,
    { onTheirWay }: MoveOptions = {},
  ): Promise<AssetEntry[]> {
    const entries: AssetEntry[] = [];
    for (const { cell, field } of batchCellsOf(batchData)) {
      const value = cell.sourceData![field];
      const isFile = value instanceof Blob;
      if (!isFile && !this.isResourceOversize(value)) continue;
      // Texts need none: a new one each time would pass for a change.
      cell.resourceId ||= crypto.randomUUID();
      const id = cell.resourceId;
      const entry = storeText(projectId, id, value);
      const place = onTheirWay && isFile && !entry.file ? await entry.place : undefined;
      if (place) onTheirWay!.push(entry.reference.then(file => file === place));
      const reference = place ?? (await entry.reference);
      if (reference) {
        cell.sourceData![field] = reference;
        entries.push(toAsset(id, BATCH_PREFIX + id, reference, entry));
      } else if (isFile) cell.sourceData![field] = await readContentText(value);
    }
    return entries;
  }

  /** A picture of a batch table as a JSON text, taken from the recovery folder; nothing when it isn't there. */
  static takeStoredFile(file: Blob, projectId: string): StoredPart | undefined {
    const entry = findStoredFile(file, projectId);
    // Drawings have characters that are longer in a file than in a text.
    if (!entry?.file || file.type === 'image/svg+xml') return undefined;
    const length = `data:${file.type};base64,`.length + Math.ceil(file.size / 3) * 4;
    return target => CacheProjectManager.appendText(target, entry.file!, length);
  }

  // ---- back to a document

  static assemble = assembleProject;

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
}

const sizeOf = (text: string | Blob) => (typeof text === 'string' ? text.length : text.size);

/** An address from before stays with its hash: the host can tell whether it still holds. */
function toAsset(id: string, name: string, content: string, { text, sent, known }: StoredText): AssetEntry {
  const { url = '', hash } = sent ?? known ?? {};
  return { id, name, format: sent?.contentType ?? '.akvx', size: sent?.size ?? sizeOf(text), url, hash, content };
}
