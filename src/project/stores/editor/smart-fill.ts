import { isEndless } from '@/canvas/model/bitmap/drawing-work';
import type { ElementRecord } from '@/canvas/model/record';
import { logger } from '@/platform/logger';
import { createShapeMatchWorker } from '@/workers';
import { ShapeMatchHelper } from '@/workers/clients/shapes';
import { QCanvasManager } from '../../canvases/registry';
import { neighbours } from '../../neighbours';
import { batchTemplateAndSmartFill, getTemplateThumbnail } from './fill-with-rows';
import { leaveOutPresent } from './leave-out-present';
import { noteChange } from './pending-changes';
import { dropCopies, findOverflowing } from './overflowing-copies';
import { smartFillShapeMatch, type FillRequest, type FillResult, type ShapeMatchData } from './shape-copies';
import type { EditorState } from './state';

const CAMERA_SIZE = 2200;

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

  function getSmartFillViewPortArea(canvasId?: string): { x: number; y: number; width: number; height: number } {
    const canvas = QCanvasManager.getCanvas(canvasId ?? QCanvasManager.id);
    const { w, h } = canvas?.getShapeMatchData().options ?? {};
    const { worldWidth = 0, worldHeight = 0 } = canvas?.viewport ?? {};
    return { x: 0, y: 0, width: w ?? worldWidth, height: h ?? worldHeight };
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
    const overflowing = await findOverflowing(canvas);
    const groups = added.map(records => records.map(({ id }) => id!));
    const removed = groups.filter(ids => ids.some(id => overflowing.has(id)));
    if (!removed.length) return result;
    dropCopies(canvas, removed.flat());
    return { ...result, removeIds: removed };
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
