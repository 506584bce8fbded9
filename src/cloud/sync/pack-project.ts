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
import { readStoredRecords, type RecordKeys } from './stored-records';
import type { SentCopy } from '@/recovery/stored-resources';

type Row = Record<string, any>;

/** Hashes of the canvases by id, and of what else a project consists of. */
export type ProjectState = Record<string, string>;
/** Which canvases there are, and the machine. */
export const DESIGN = '#design';
/** Names, which others may change without making a project newer. */
const NAMES = '#names';
/** Followed by a canvas's id: who has got a piece of its series. */
const PIECES = '#pieces ';

/** The canvas that a part of the state belongs to. */
export const canvasOf = (key: string): string | undefined =>
  key === DESIGN || key === NAMES ? undefined : key.replace(PIECES, '');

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

const CANVAS_FIELDS = ['id', 'title', 'layerData', 'groupData', 'displays', 'extendInfo'];
const PARAMETER_FIELDS = ['mode', 'data', 'displays', 'extendInfo'];

/** JSON whose text doesn't depend on the order of the members, which a service may change. */
function toStableJson(value: unknown): string {
  return JSON.stringify(value, (_key, member: unknown) =>
    typeof member === 'object' && member !== null && !Array.isArray(member)
      ? Object.fromEntries(Object.entries(member).sort(([one], [other]) => (one < other ? -1 : 1)))
      : member,
  );
}

const hashOf = async (text: string) => (await hashText(text)).slice(0, 32);

const pick = (row: Row | undefined, fields: readonly string[]) =>
  Object.fromEntries(fields.map(field => [field, row?.[field]]));
const byCanvas = (rows: readonly Row[] | null | undefined) => new Map((rows ?? []).map(row => [row.canvasId, row]));

type Ledger = { series?: { pieces?: { id: string; isFinished: boolean }[] }[] };
/** Several computers may note pieces at once, each in its own order. */
const piecesOf = ({ series = [] }: Ledger): string[] =>
  series.flatMap(({ pieces = [] }) => pieces.map(({ id, isFinished }) => `${id} ${isFinished}`)).sort();

/** By canvas. Versions that know none leave it out, which says nothing of what is made. */
export const ledgersOf = ({ canvasList }: ProjectRecords): Record<string, unknown> =>
  Object.fromEntries(
    canvasList.flatMap(({ id, extendInfo }) =>
      extendInfo?.batchData?.ledger ? [[id, extendInfo.batchData.ledger] as [string, unknown]] : [],
    ),
  );

/** What a project is made of, whether its records lie here or come from the cloud. */
export async function describeProject(data: ProjectRecords): Promise<ProjectState> {
  const { project, canvasList } = data;
  const listed = (project.canvasList ?? []) as { id: string; title: string }[];
  const canvases = new Map(canvasList.map(canvas => [canvas.id, canvas]));
  const parameters = byCanvas(data.processingParamsList);
  const state: ProjectState = {
    [DESIGN]: await hashOf(toStableJson([listed.map(({ id, title }) => [id, title]), project.deviceInfo])),
    [NAMES]: await hashOf(toStableJson([project.name, project.extendInfo])),
  };
  for (const { id } of listed) {
    const canvas = pick(canvases.get(id), CANVAS_FIELDS);
    const { batchData, ...others } = (canvas.extendInfo ?? {}) as Row;
    if (batchData) {
      const { ledger = {}, ...table } = batchData as Row;
      canvas.extendInfo = { ...others, batchData: table };
      state[PIECES + id] = await hashOf(toStableJson(piecesOf(ledger as Ledger)));
    }
    state[id] = await hashOf(toStableJson([canvas, pick(parameters.get(id), PARAMETER_FIELDS)]));
  }
  return state;
}

/** Puts addresses in the place of files and collects what has none yet. */
class Sender {
  readonly files: NeededFile[] = [];
  readonly channels: NeededChannels[] = [];

  constructor(private readonly request: PackRequest) {}

  #addressOf(file: string, id: string, member?: string): SentCopy | undefined {
    const copy = this.request.copies[file];
    if (!copy) this.files.push({ id, file, member });
    return copy;
  }

  /** The canvas as the cloud gets it, and the list of what it needs from the storage. `known`: what that had before. */
  async toCloud(canvas: Row, known: readonly AssetEntry[] = []): Promise<{ canvas: Row; displays: AssetEntry[] }> {
    const assets: AssetEntry[] = [];
    // What could not be fetched from there still belongs to the project.
    const keep = (id: string, address: unknown) =>
      assets.push(...known.filter(entry => entry.id === id && entry.url === address));
    const displays: Row[] = [];
    for (const element of (canvas.displays ?? []) as Row[]) {
      const id = element.id as string;
      const sent: Row = { ...element };
      for (const field of RESOURCE_FIELDS) {
        if (isRemoteResource(element[field])) keep(id, element[field]);
        if (!isCustomerFile(element[field])) continue;
        const copy = this.#addressOf(element[field], id);
        sent[field] = copy?.url;
        if (copy) assets.push(toAsset(id, id, copy));
      }
      if (element.extraChannels && !isRemoteResource(element.extraChannels))
        sent.extraChannels = await this.#sendChannels(element.extraChannels as Row, id);
      displays.push(sent);
    }
    const extendInfo = canvas.extendInfo?.batchData
      ? { ...canvas.extendInfo, batchData: structuredClone(canvas.extendInfo.batchData) }
      : canvas.extendInfo;
    for (const { cell, field } of batchCellsOf(extendInfo?.batchData)) {
      const file = cell.sourceData![field];
      const id = cell.resourceId!;
      if (isRemoteResource(file)) keep(id, file);
      if (!isCustomerFile(file)) continue;
      const copy = this.#addressOf(file, id, field);
      cell.sourceData![field] = copy?.url;
      if (copy) assets.push(toAsset(id, BATCH_PREFIX + id, copy));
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

const toAsset = (id: string, name: string, { url, size, contentType }: SentCopy): AssetEntry => ({
  id,
  name,
  format: contentType,
  size,
  url,
});

async function compress(value: unknown): Promise<Uint8Array<ArrayBuffer>> {
  const stream = new Blob([JSON.stringify(value)]).stream().pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(stream).arrayBuffer());
}

/**
 * The body that brings the cloud up to date: one canvas where only one differs, else the whole project. It names nothing
 * that only this computer has, and no canvas without its content.
 */
export async function packProject(request: PackRequest): Promise<PackAnswer> {
  const { isWhole, more } = request;
  const rows = 'project' in request.rows ? request.rows : await readStoredRecords(request.rows);
  const listed = rows.project.canvasList as { id: string }[];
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
  const whole = { project: rows.project, canvasList, processingParamsList };
  const coverSize = Number(rows.project.coverImageSize) || 0;
  const size = calculateProjectSize(whole) + calculateAssetsSize(assetsList) + coverSize;
  const project = { ...rows.project, ...more, size };
  const name = String(rows.project.name ?? '');

  const state = await describeProject(whole);
  const changed = Object.keys(state).filter(key => state[key] !== request.state[key] || request.touched.includes(key));
  const canvases = [...new Set(changed.flatMap(key => canvasOf(key) ?? []))];
  if (isWhole || canvases.length > 1) {
    const body = await compress({ project, canvasList, processingParamsList, assetsList });
    return { body, size, name, state, changed };
  }
  const canvasId = canvases[0] ?? (rows.project.selectedCanvasId as string);
  const canvas = canvasList.find(({ id }) => id === canvasId) ?? canvasList[0];
  const of = (list: Row[]) => list.find(row => row.canvasId === canvas?.id);
  const body = await compress({
    project,
    canvas,
    processingParams: of(processingParamsList),
    assets: of(assetsList),
  });
  return { body, size, name, state, changed, canvasId: canvas?.id as string };
}
