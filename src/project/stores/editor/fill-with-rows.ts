import { partition } from 'lodash-es';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { fileHelper } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { takeCanvasThumbnail } from '../../canvas-pictures';
import { QCanvasManager } from '../../canvases/registry';
import { neighbours } from '../../neighbours';
import { dropCopies, findOverflowing } from './overflowing-copies';
import {
  smartFillShapeMatch,
  type FillRequest,
  type FillResult,
  type Placement,
  type ResultPoint,
} from './shape-copies';

const THUMBNAIL_SIZE = 100;

/** Puts copies on the pieces that the camera sees, each of which shows another row of the table. */
export async function batchTemplateAndSmartFill(request: FillRequest): Promise<FillResult> {
  const { canvasId = QCanvasManager.id, overflowHandling = false } = request;
  const canvas = QCanvasManager.getCanvas(canvasId);
  const { combinedResult, targetVarList, shapesResult } = await smartFillShapeMatch(request);
  if (!canvas || !Object.keys(combinedResult).length) return { removeIds: [] };
  const { importSmartDisplays, replaceSmartDisplays } = neighbours.batchTemplate;
  if (!Object.keys(targetVarList).length || !importSmartDisplays || !replaceSmartDisplays)
    return { points: shapesResult, fillPoints: [] };
  const imported = await importSmartDisplays({ canvas, varList: targetVarList, customDisplays: combinedResult });
  const replaced = await replaceSmartDisplays({ canvas, newVarList: imported.newVarList });
  const replacements = Object.assign({}, ...replaced) as Record<string, string[]>;
  const copies = new Map(
    Object.entries(imported.newDisplaysIds).map(([row, ids]) => [row, ids.flatMap(id => replacements[id] ?? [id])]),
  );
  const fillPoints = overflowHandling ? await keepWhatFits(canvas, copies, shapesResult) : [];
  await writeDebugFiles(canvas, request, imported);
  return { points: shapesResult, fillPoints };
}

/** Takes copies that reach over the edge away again. Gives the places of the others. */
async function keepWhatFits(
  canvas: QCanvas,
  copies: ReadonlyMap<string, string[]>,
  places: readonly Placement[],
): Promise<ResultPoint[]> {
  const overflowing = await findOverflowing(canvas);
  const [removed, kept] = partition([...copies], ([, ids]) => ids.some(id => overflowing.has(id)));
  if (removed.length)
    dropCopies(
      canvas,
      removed.flatMap(([, ids]) => ids),
    );
  const rows = new Set(kept.map(([row]) => row));
  return places.flatMap(({ batchTemplateItemId, originData }) =>
    rows.has(batchTemplateItemId ?? '') ? originData : [],
  );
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

/** One row of the table, drawn on a canvas that nobody sees. */
export async function getTemplateThumbnail(request: {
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
