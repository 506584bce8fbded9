import { omit, pick } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { ElementRecord } from '@/canvas/model/record';
import type { Row } from './copy-database';
import type { CanvasAssets, ProjectRecords } from './copy-records';
import { inParallel } from './in-parallel';
import { ResourceReader, type ReadOptions } from './resource-reader';

const MOST_AT_ONCE = 10;

const toMapForm = (value: [string, any][]) => ({ dataType: 'Map', value });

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

async function readCanvas(stored: Row, resources: ResourceReader): Promise<CanvasRecord> {
  const { keyId: _key, createTime: _created, updateTime: _updated, ...row } = stored;
  const records = (row.displays ?? []) as ElementRecord[];
  const displays = await inParallel(records, MOST_AT_ONCE, record => resources.readElement(record));
  const { batchData = {}, canvasMembers = [], ...extendInfo } = row.extendInfo ?? {};
  if (batchData.importData) await resources.readBatch(batchData);
  const members = pick(extendInfo, canvasMembers);
  return { ...members, ...(row as CanvasRecord), displays, extendInfo: omit(extendInfo, canvasMembers), batchData };
}

function toParameterEntry(row: Row): [canvasId: string, parameters: unknown] {
  const { canvasId, keyId: _key, createTime: _created, updateTime: _updated, displays, ...rest } = row;
  return [canvasId, { ...rest, displays: toMapForm(displays ?? []) }];
}

/** The document that a project's records stand for. */
export async function assembleProject(
  data: ProjectRecords,
  options: ReadOptions = {},
): Promise<{ parseData: any; updateAssets: CanvasAssets[] }> {
  const { project, processingParamsList, assetsList } = data;
  const resources = new ResourceReader(project.id as string, assetsList, [project.coverImage], options);
  const canvas: CanvasRecord[] = [];
  for (const stored of listedCanvases(data)) canvas.push(await readCanvas(stored, resources));
  const ids = new Set(canvas.map(({ id }) => id));
  const parameters = (processingParamsList ?? []).filter(({ canvasId }) => ids.has(canvasId as string));
  const { extId = '', extName, ...device } = project.deviceInfo ?? {};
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
      data: toMapForm(parameters.map(toParameterEntry)),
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
  const withTables = canvas.filter(({ batchData }) => (batchData as Row | undefined)?.importData);
  return { parseData, updateAssets: withTables.map(({ id }) => ({ canvasId: id, displays: [] })) };
}
