import { isEndless } from '@/canvas/model/bitmap/drawing-work';
import type { SceneElement } from '@/canvas/contracts';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { fileHelper } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { createShapeMatchWorker } from '@/workers';
import { ShapeMatchHelper } from '@/workers/clients/shapes';
import { takeCanvasThumbnail } from '../../canvas-pictures';
import { QCanvasManager } from '../../canvases/registry';
import { collision } from '../../layers';
import { neighbours } from '../../neighbours';
import { noteChange } from './pending-changes';
import type { EditorState } from './state';

const CAMERA_SIZE = 2200;
const THUMBNAIL_SIZE = 100;

export interface ShapeMatchData {
  displaysJSON: ElementRecord[];
  options: ElementRecord;
  originX: number;
  originY: number;
  scaleW: number;
  scaleH: number;
  x: number;
  y: number;
  offset: { x: number; y: number };
}

export interface ResultPoint {
  point_x: number;
  point_y: number;
  /** Degrees. */
  angle: number;
  batchTemplateItemId?: string;
}

export interface Placement {
  cx: number;
  cy: number;
  angle: number;
  batchTemplateItemId?: string;
  originData: ResultPoint;
}

interface FillRequest {
  resultPoints?: { points?: ResultPoint[] };
  shapeMatchData: ShapeMatchData;
  batchTemplateVarList?: { templateId: string; order?: unknown; data?: unknown }[];
  canvasId?: string;
  /** Take away again what doesn't lie inside the work area. */
  overflowHandling?: boolean;
}

interface FillResult {
  points?: Placement[];
  removeIds?: string[][];
  fillPoints?: ResultPoint[];
}

/** Rows of a batch by their templates. */
const transformVarList = (list: NonNullable<FillRequest['batchTemplateVarList']>) =>
  Object.fromEntries(list.map(({ templateId, ...row }) => [templateId, row]));

interface Copies {
  smartFillResult: ElementRecord[][];
  combinedResult: Record<string, { data: ElementRecord[] }>;
  targetVarList: Record<string, unknown>;
  shapesResult: Placement[];
}

const turnedCopy = (record: ElementRecord, center: ElementRecord, { cx, cy, angle }: Placement): ElementRecord => {
  const turn = (angle * Math.PI) / 180;
  const dx = (record.x ?? 0) - (center.x ?? 0);
  const dy = (record.y ?? 0) - (center.y ?? 0);
  return {
    ...record,
    x: dx * Math.cos(turn) - dy * Math.sin(turn) + cx,
    y: dy * Math.cos(turn) + dx * Math.sin(turn) + cy,
    angle: (record.angle ?? 0) + angle,
  };
};

/** Millimetres: no two pictures of a bed show a piece in the very same place. */
const SAME_PLACE = 2;

/**
 * Whoever fills once more, say after laying another piece on the bed, burns nothing twice: where a copy of the same
 * element lies already, it stays the only one.
 */
function leaveOutPresent(
  canvas: QCanvas,
  originals: readonly ElementRecord[],
  copies: readonly ElementRecord[][],
): ElementRecord[][] {
  const middleOf = (element: SceneElement) =>
    canvas.viewport.toLocal(element.toGlobal(element.getLocalBounds().center));
  const elements = canvas.getInteractiveElements().filter(({ visible }) => visible);
  const isPresent = originals.map(original => {
    const family = new Set([original.id, original.sourceId].filter(Boolean));
    const places = elements.filter(({ id, sourceId }) => family.has(id) || family.has(sourceId)).map(middleOf);
    const { x = 0, y = 0, angle = 0 } = original;
    const middle = middleOf(canvas.getElementById(original.id!)!);
    return (copy: ElementRecord) => {
      const turn = (((copy.angle ?? 0) - angle) * Math.PI) / 180;
      const [dx, dy] = [middle.x - x, middle.y - y];
      const there = {
        x: (copy.x ?? 0) + dx * Math.cos(turn) - dy * Math.sin(turn),
        y: (copy.y ?? 0) + dy * Math.cos(turn) + dx * Math.sin(turn),
      };
      return places.some(place => Math.hypot(place.x - there.x, place.y - there.y) < SAME_PLACE);
    };
  });
  return copies.map(records => records.filter((copy, i) => !isPresent[i](copy))).filter(({ length }) => length);
}

/** The copies came without a step of their own: undo must not know them any more. */
function dropCopies(canvas: QCanvas, ids: string[]): void {
  canvas.removeElements(ids);
  canvas.recordOperationLog([], { needRecord: false });
}

/** Copies of a design on the pieces of material that the machine's camera sees. */
export const smartFillActions = (state: EditorState) => {
  const hasDevice = () => Boolean(neighbours.device.currentInstanceId);

  async function getShapeMatchData(): Promise<ShapeMatchData> {
    const found = QCanvasManager.canvas?.getShapeMatchData();
    if (!found?.options) throw new Error('Nothing is selected.');
    const { displaysJSON, options } = found as { displaysJSON: ElementRecord[]; options: ElementRecord };
    const camera = hasDevice() ? neighbours.device.ext?.getCurrentAreaWithBgImage?.() : undefined;
    const area = camera ?? { offsetX: 0, offsetY: 0, width: options.w, height: options.h };
    const image = state.backgroundImg.value;
    const hasSize = image?.width && image.height;
    const scaleW = (hasSize ? image.width : CAMERA_SIZE) / area.width;
    const scaleH = (hasSize ? image.height : CAMERA_SIZE) / area.height;
    const offset = { x: area.offsetX, y: area.offsetY };
    const x = options.x! - offset.x;
    const y = options.y! - offset.y;
    return { displaysJSON, options, originX: x * scaleW, originY: y * scaleH, scaleW, scaleH, x, y, offset };
  }

  async function smartFillShapeMatch(
    request: Pick<FillRequest, 'resultPoints' | 'shapeMatchData' | 'batchTemplateVarList'>,
  ): Promise<Copies> {
    const { resultPoints, shapeMatchData, batchTemplateVarList = [] } = request;
    const { displaysJSON, options, scaleW, scaleH, offset } = shapeMatchData;
    const templates = transformVarList(batchTemplateVarList);
    const copies: Copies = { smartFillResult: [], combinedResult: {}, targetVarList: {}, shapesResult: [] };
    for (const point of resultPoints?.points ?? []) {
      const { angle, batchTemplateItemId } = point;
      const placement: Placement = {
        cx: point.point_x / scaleW + offset.x,
        cy: point.point_y / scaleH + offset.y,
        angle,
        batchTemplateItemId,
        originData: point,
      };
      const group = displaysJSON.map(record => turnedCopy(record, options, placement));
      copies.shapesResult.push(placement);
      copies.smartFillResult.push(group);
      if (!batchTemplateItemId) continue;
      if (Object.keys(templates).length) copies.targetVarList[batchTemplateItemId] = templates[batchTemplateItemId];
      copies.combinedResult[batchTemplateItemId] = { data: group };
    }
    return copies;
  }

  function getSmartFillViewPortArea(canvasId?: string): { x: number; y: number; width: number; height: number } {
    const canvas = QCanvasManager.getCanvas(canvasId ?? QCanvasManager.id);
    const { w, h } = canvas?.getShapeMatchData().options ?? {};
    const { worldWidth = 0, worldHeight = 0 } = canvas?.viewport ?? {};
    return { x: 0, y: 0, width: w ?? worldWidth, height: h ?? worldHeight };
  }

  /** Ids of the elements that reach over the edge. */
  async function findOverflowing(canvas: QCanvas): Promise<string[]> {
    const { worldWidth: width, worldHeight: height } = canvas.viewport;
    const data = await canvas.getCanvasData({
      imageData: false,
      path: false,
      vectorScaleNum: 1,
      excludeOutSide: false,
    });
    const area = { x: 0, y: 0, width, height };
    return data.filter(item => !collision(item, area)).map(({ id }) => id!);
  }

  async function loadPictures(records: readonly ElementRecord[] = []): Promise<void> {
    for (const { base64 } of records)
      try {
        if (!base64 || (await isEndless(base64))) continue;
        const image = new Image();
        image.src = base64;
        await image.decode();
      } catch (error) {
        logger.warn('=> smart fill: picture', error);
      }
  }

  async function smartFill(request: FillRequest): Promise<FillResult> {
    const { canvasId = QCanvasManager.id, overflowHandling = false } = request;
    const canvas = QCanvasManager.getCanvas(canvasId);
    const { smartFillResult, shapesResult } = await smartFillShapeMatch(request);
    if (!canvas) return {};
    await loadPictures(smartFillResult[0]);
    const added = canvas.addShapeMatchResult(smartFillResult, true, { needRecord: false }) as ElementRecord[][];
    const result: FillResult = { points: shapesResult };
    if (!overflowHandling) return result;
    const overflowing = new Set(await findOverflowing(canvas));
    const groups = added.map(records => records.map(({ id }) => id!));
    const removed = groups.filter(ids => ids.some(id => overflowing.has(id)));
    if (!removed.length) return result;
    dropCopies(canvas, removed.flat());
    return { ...result, removeIds: removed };
  }

  /** Each copy shows another row of the table. */
  async function batchTemplateAndSmartFill(request: FillRequest): Promise<FillResult> {
    const { canvasId = QCanvasManager.id, overflowHandling = false } = request;
    const canvas = QCanvasManager.getCanvas(canvasId);
    const { combinedResult, targetVarList, shapesResult } = await smartFillShapeMatch(request);
    if (!canvas || !Object.keys(combinedResult).length) return { removeIds: [] };
    const { importSmartDisplays, replaceSmartDisplays } = neighbours.batchTemplate;
    let fillPoints: ResultPoint[] = [];
    if (Object.keys(targetVarList).length && importSmartDisplays && replaceSmartDisplays) {
      const imported = await importSmartDisplays({ canvas, varList: targetVarList, customDisplays: combinedResult });
      const replaced = await replaceSmartDisplays({ canvas, newVarList: imported.newVarList });
      const replacements = Object.assign({}, ...replaced) as Record<string, string[]>;
      const elementsOf = (item: string) =>
        (imported.newDisplaysIds[item] ?? []).flatMap(id => replacements[id] ?? [id]);
      if (overflowHandling) {
        const overflowing = new Set(await findOverflowing(canvas));
        const isOver = (item: string) => elementsOf(item).some(id => overflowing.has(id));
        const items = Object.keys(imported.newDisplaysIds);
        const removed = items.filter(isOver).flatMap(elementsOf);
        fillPoints = shapesResult
          .filter(({ batchTemplateItemId: item }) => item && items.includes(item) && !isOver(item))
          .map(({ originData }) => originData);
        if (removed.length) dropCopies(canvas, removed);
      }
      await writeDebugFiles(canvas, request, imported);
    }
    return { points: shapesResult, fillPoints };
  }

  async function writeDebugFiles(canvas: QCanvas, request: FillRequest, imported: unknown): Promise<void> {
    if (localStorage.getItem(SETTING_CACHE_KEYS.SettingLogLevel) !== 'debug') return;
    try {
      const name = `./batch_template_debug/${crypto.randomUUID()}`;
      const { data } = await takeCanvasThumbnail(canvas.id);
      await fileHelper.writeData(`${name}-preview.png`, data);
      const text = JSON.stringify({ ...request, imported }, (_key, value: unknown) =>
        value instanceof Element ? value.outerHTML : value,
      );
      await fileHelper.exactWriteFile(`${name}-data.json`, text);
    } catch (error) {
      logger.warn('=> smart fill: debug files', error);
    }
  }

  async function smartFillToCanvas(request: FillRequest): Promise<FillResult> {
    return request.batchTemplateVarList?.length ? batchTemplateAndSmartFill(request) : smartFill(request);
  }

  /** The page's own search for the same shape. An abort rejects, and nothing is added. */
  async function shapeMatch(signal?: AbortSignal): Promise<ElementRecord[]> {
    const { canvas } = QCanvasManager;
    const found = canvas?.getShapeMatchData();
    if (!canvas || !found?.options) return [];
    const client = new ShapeMatchHelper(createShapeMatchWorker);
    signal?.addEventListener('abort', () => client.destroy());
    try {
      const originals = found.displaysJSON as ElementRecord[];
      const copies = await client.shapeMatch<ElementRecord>(originals, found.options);
      // What was deleted or undone meanwhile is wanted nowhere else.
      if (!originals.every(({ id }) => canvas.getElementById(id!))) return [];
      const added = canvas.addShapeMatchResult(leaveOutPresent(canvas, originals, copies)) as ElementRecord[];
      // Where all pieces have theirs already, nobody has to look for others.
      return added.length ? added : copies.flat();
    } finally {
      client.destroy();
    }
  }

  /** One row of the table, drawn on the hidden canvas. */
  async function getTemplateThumbnail(request: {
    batchTemplateItemId?: string;
    size?: { width?: number; height?: number };
    displaysJSON?: ElementRecord[];
    batchTemplateVarList?: Record<string, unknown>;
  }): Promise<HTMLCanvasElement | undefined> {
    const { batchTemplateItemId: item, size, displaysJSON, batchTemplateVarList = {} } = request;
    const { importCurrentDisplays, replaceDisplays } = neighbours.batchTemplate;
    if (!displaysJSON || !item || !importCurrentDisplays || !replaceDisplays) return undefined;
    const varList = { [item]: batchTemplateVarList[item] };
    return QCanvasManager.withOwnCanvas(async canvas => {
      const imported = await importCurrentDisplays({ canvas, varList, originDisplays: displaysJSON });
      const [displayIds = []] = await replaceDisplays({ canvas, ...imported });
      const targetSize = { width: size?.width || THUMBNAIL_SIZE, height: size?.height || THUMBNAIL_SIZE };
      return (await canvas.getSpecifiedDisplaysShotById({ displayIds, targetSize, cloneNew: true }))?.canvas;
    });
  }

  return {
    getShapeMatchData,
    smartFillShapeMatch,
    getSmartFillViewPortArea,
    smartFill,
    batchTemplateAndSmartFill,
    smartFillToCanvas,
    shapeMatch: (signal?: AbortSignal) => noteChange(shapeMatch(signal)),
    getTemplateThumbnail,
  };
};
