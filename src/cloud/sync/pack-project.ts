import type { AssetEntry, ProjectRecords } from '@/recovery/copy-records';
import { hashText } from '@/recovery/hash-text';
import { calculateAssetsSize, calculateProjectSize } from '@/recovery/project-size';
import {
  BATCH_PREFIX,
  batchCellsOf,
  isCustomerFile,
  isRemoteResource,
  RESOURCE_FIELDS,
} from '@/recovery/resource-rules';
import { byCanvas, canvasOf, describeProject, type ProjectState } from './project-state';
import { readStoredRecords, type RecordKeys } from './stored-records';
import type { SentCopy } from '@/recovery/stored-resources';

type Row = Record<string, any>;

/** A file of the project's folder that the storage must have before anything names it there. */
export interface NeededFile {
  id: string;
  file: string;
  /** The name under which the text of a table cell is stored. */
  member?: string;
}
/** Colour channels of a picture. */
export interface NeededChannels {
  id: string;
  hash: string;
  text: string;
}

export interface PackRequest {
  /** The project, or where it is stored. */
  rows: ProjectRecords | RecordKeys;
  /** What the storage has, by file. */
  copies: Record<string, SentCopy>;
  /** Addresses of colour channels, by hash. */
  extraChannelsMap: ReadonlyMap<string, string>;
  /** What the cloud has already. */
  state: ProjectState;
  /** Canvases that were worked on. They are sent even if they look the same. */
  touched: readonly string[];
  /** Sends all canvases in any case. */
  isWhole?: boolean;
  /** Goes into the record of the project. */
  more?: Row;
}

export interface PackedProject {
  /** Compressed JSON. */
  body: Uint8Array<ArrayBuffer>;
  size: number;
  /** The project's, as it stands in the body. */
  name: string;
  state: ProjectState;
  /** What was worked on or differs from the given state. */
  changed: string[];
  /** The only one in the body; without it the body has all. */
  canvasId?: string;
}
export type PackAnswer = { files: NeededFile[]; channels: NeededChannels[] } | PackedProject;

/** Puts addresses in the place of files and collects what has none yet. */
class Sender {
  readonly files: NeededFile[] = [];
  readonly channels: NeededChannels[] = [];

  constructor(private readonly request: PackRequest) {}

  /** The canvas as the cloud gets it, and the list of what it needs from the storage. `known`: what that had before. */
  async toCloud(canvas: Row, known: readonly AssetEntry[] = []): Promise<{ canvas: Row; displays: AssetEntry[] }> {
    const assets: AssetEntry[] = [];
    /** What the cloud gets for a resource: an address, where the computer has a file. */
    const send = (file: unknown, id: string, name = id, member?: string): unknown => {
      // What could not be fetched from there still belongs to the project.
      if (isRemoteResource(file)) assets.push(...known.filter(entry => entry.id === id && entry.url === file));
      if (!isCustomerFile(file)) return file;
      const copy = this.request.copies[file];
      if (copy) assets.push({ id, name, format: copy.contentType, size: copy.size, url: copy.url });
      else this.files.push({ id, file, member });
      return copy?.url;
    };

    const displays: Row[] = [];
    for (const element of (canvas.displays ?? []) as Row[]) {
      const id = element.id as string;
      const sent: Row = { ...element };
      for (const field of RESOURCE_FIELDS) if (field in element) sent[field] = send(element[field], id);
      if (element.extraChannels && !isRemoteResource(element.extraChannels))
        sent.extraChannels = await this.#sendChannels(element.extraChannels as Row, id);
      displays.push(sent);
    }

    const extendInfo = canvas.extendInfo?.batchData
      ? { ...canvas.extendInfo, batchData: structuredClone(canvas.extendInfo.batchData) }
      : canvas.extendInfo;
    for (const { cell, field } of batchCellsOf(extendInfo?.batchData)) {
      const id = cell.resourceId!;
      cell.sourceData![field] = send(cell.sourceData![field], id, BATCH_PREFIX + id, field);
    }
    return { canvas: { ...canvas, displays, extendInfo }, displays: assets };
  }

  async #sendChannels(channels: Row, elementId: string): Promise<unknown> {
    const text = JSON.stringify(channels);
    const hash = await hashText(text);
    const url = this.request.extraChannelsMap.get(hash);
    if (!url) this.channels.push({ id: String(channels.id ?? elementId), hash, text });
    return url;
  }
}

async function compress(value: unknown): Promise<Uint8Array<ArrayBuffer>> {
  const stream = new Blob([JSON.stringify(value)]).stream().pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(stream).arrayBuffer());
}

/** Everything the cloud has of a project. */
interface CloudRecords {
  project: Row;
  canvasList: Row[];
  processingParamsList: Row[];
  assetsList: Row[];
}

/** The records with addresses in the place of files, or what the storage must get first. */
async function toCloudRecords(
  rows: ProjectRecords,
  request: PackRequest,
): Promise<CloudRecords | { files: NeededFile[]; channels: NeededChannels[] }> {
  const { project } = rows;
  const listed = project.canvasList as { id: string }[];
  const stored = new Map(rows.canvasList.map(canvas => [canvas.id as string, canvas]));
  const parameters = byCanvas(rows.processingParamsList);
  const keys = byCanvas(rows.assetsList);

  const sender = new Sender(request);
  const canvasList: Row[] = [];
  const assetsList: Row[] = [];
  for (const { id } of listed) {
    const row = stored.get(id);
    if (!row) throw new Error(`The canvas "${id}" has no record yet.`);
    const { canvas, displays } = await sender.toCloud(row, keys.get(id)?.displays);
    canvasList.push(canvas);
    if (displays.length) assetsList.push({ keyId: keys.get(id)?.keyId, canvasId: id, displays });
  }
  if (sender.files.length || sender.channels.length) return { files: sender.files, channels: sender.channels };

  const processingParamsList = listed.flatMap(({ id }) => parameters.get(id) ?? []);
  const coverSize = Number(project.coverImageSize) || 0;
  const size =
    calculateProjectSize({ project, canvasList, processingParamsList }) + calculateAssetsSize(assetsList) + coverSize;
  return { project: { ...project, ...request.more, size }, canvasList, processingParamsList, assetsList };
}

/** The project's record with all that belongs to one of its canvases. */
function recordsOfCanvas({ project, canvasList, processingParamsList, assetsList }: CloudRecords, canvasId: string) {
  const canvas = canvasList.find(({ id }) => id === canvasId) ?? canvasList[0];
  const of = (list: Row[]) => list.find(row => row.canvasId === canvas?.id);
  return { project, canvas, processingParams: of(processingParamsList), assets: of(assetsList) };
}

/**
 * The body that brings the cloud up to date: one canvas where only one differs, else the whole project. It names nothing
 * that only this computer has, and no canvas without its content.
 */
export async function packProject(request: PackRequest): Promise<PackAnswer> {
  const rows = 'project' in request.rows ? request.rows : await readStoredRecords(request.rows);
  const records = await toCloudRecords(rows, request);
  if ('files' in records) return records;

  const state = await describeProject({ ...records, project: rows.project });
  const changed = Object.keys(state).filter(key => state[key] !== request.state[key] || request.touched.includes(key));
  const packed = { size: records.project.size as number, name: String(rows.project.name ?? ''), state, changed };

  const canvases = [...new Set(changed.flatMap(key => canvasOf(key) ?? []))];
  if (request.isWhole || canvases.length > 1) return { ...packed, body: await compress(records) };
  const one = recordsOfCanvas(records, canvases[0] ?? (rows.project.selectedCanvasId as string));
  return { ...packed, body: await compress(one), canvasId: one.canvas?.id as string };
}
