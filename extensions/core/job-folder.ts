import type { SceneElement } from '@/canvas/contracts';
import type { CanvasDataItem } from '@/canvas/formats/canvas-export';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { Contexts } from '@/devices/extension/contexts';
import type { ParsedJob, ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import { valuesInForce, type ElementParameters, type LaserValues } from '@/protocol/element-parameters';
import type { JobElement, JobManifest } from '@/protocol/job-manifest';
import { PATH_PLANNING, PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { JobFiles } from './job-files';

const { VECTOR_CUTTING } = PROCESSING_TYPE;

/** All that a job is made of, taken at one moment. */
export interface JobSource {
  contexts: Contexts;
  canvas: QCanvas;
  /** Only these elements. */
  ids?: string[];
  /** Settings by element; a copy has those of the element that it names as `sourceId`. */
  records: Record<string, ElementParameters>;
  /** For an element that has none yet. */
  recordFor(element: CanvasDataItem): ElementParameters;
  processingModeData: Values;
  layerOrder: string[];
  types: ProcessingTypeDescriptor[];
  /** Where drawings and manifest go, below the data folder, with a slash at its end. */
  folder: string;
  /** By element, the ways by which the beam comes to what it cuts. */
  leadInsOf?(elements: readonly SceneElement[], canvas: QCanvas): ReadonlyMap<string, number[][]>;
  /** G-code that stands before an element. */
  headOf?(values: LaserValues): string | undefined;
}

/** Why nothing can be done: the key of a text that the user understands. */
export class JobRefused extends Error {
  constructor(readonly key: string) {
    super(key);
  }
}

const SECONDS = 60;
const CENTIMETRES = 2.54;

/** An element's settings in the words of the manifest. Only what is cut through has a width of its cut. */
const elementSettings = ({ enableKerf: _hasKerf, kerfDistance: _kerf, ...values }: LaserValues) => {
  const { power = 0, speed = 0, repeat = 1, density, dpi, powerMinMaxRange, bitmapMode, ...more } = values;
  const { bitmapScanMode, common_edge, enableBreakPoint, breakPointMode, ...holding } = more;
  const { breakPointCount, breakPointDistance, breakPointSize, breakPointPower, ...forgotten } = holding;
  // A value that is named in no line above would be set by the user, and never burn.
  forgotten satisfies Record<string, never>;
  const lines = density ? density * CENTIMETRES : dpi;
  // Black has the power that the user sees, whichever range has come with a file.
  const range = powerMinMaxRange && [Math.min(powerMinMaxRange[0], power), power];
  return {
    power,
    speed: speed * SECONDS,
    repeat,
    ...(lines && { dpi: [lines, lines] }),
    // Dots have one power; greys and reliefs a range.
    ...(bitmapMode && bitmapMode !== 'grayscale'
      ? { bitmapMode }
      : range && { powerMinMaxRange: range as [number, number] }),
    ...(bitmapScanMode && { bitmapScanMode }),
    ...(common_edge && { common_edge }),
    ...(enableBreakPoint && {
      enableBreakPoint,
      breakPointMode,
      breakPointCount,
      breakPointDistance,
      breakPointSize,
      breakPointPower,
    }),
  } satisfies Partial<JobElement>;
};

const boundsOf = (items: CanvasDataItem[]): ParsedJob['boundingRect'] => {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x = 0, y = 0, width = 0, height = 0 } of items) {
    [left, top] = [Math.min(left, x), Math.min(top, y)];
    [right, bottom] = [Math.max(right, x + width), Math.max(bottom, y + height)];
  }
  return { left, top, width: right - left, height: bottom - top };
};

const recordOf = ({ records }: JobSource, { id = '', sourceId = '' }: { id?: string; sourceId?: string }) =>
  records[id] ?? records[sourceId];

/** What lies on the sheet and isn't ignored, all of it as it is at one moment. Pictures are files by then. */
async function takeElements(source: JobSource, files: JobFiles) {
  const { canvas, ids, leadInsOf } = source;
  // What is taken apart to be edited isn't among the elements.
  canvas.finishCurMode();
  const isIgnored = (element: SceneElement) => recordOf(source, element)?.processIgnore;
  const excludeIds = canvas.getInteractiveElements().flatMap(element => (isIgnored(element) ? element.id : []));
  const query = { ...(ids && { ids }), excludeHidden: true, excludeOutSide: true, excludeIds };
  const wanted = canvas.getInteractiveElements(query);
  // From here on nobody can move anything until all outlines are taken, too.
  await Promise.all(wanted.map(element => element.whenReady?.()));
  const isCut = (element: SceneElement) =>
    (recordOf(source, element)?.processingType ?? VECTOR_CUTTING) === VECTOR_CUTTING;
  const leadIns = leadInsOf?.(wanted.filter(isCut), canvas);
  const items: CanvasDataItem[] = await canvas.getCanvasData({
    path: true,
    vectorAsNoFill: true,
    clearSelected: false,
    pathOptions: { keepCurve: true },
    ...query,
    // One after the other: together they would fill the memory.
    dataImageExport: ({ imgData, ...size }: { imgData: Uint8ClampedArray; width: number; height: number }) =>
      files.addPicture(imgData, size),
  });
  return { items, leadIns };
}

/** Puts what there is to work on into a job folder, with all its settings. */
export async function writeJobFolder(
  source: JobSource,
  manifest: Omit<JobManifest, 'elements'>,
  isWalkBorder: boolean,
): Promise<ParsedJob> {
  const { recordFor, headOf, processingModeData, layerOrder, types } = source;
  const files = new JobFiles(source.contexts, source.folder);
  await files.clear();
  const { items, leadIns } = await takeElements(source, files);
  const { pathPlanning, isProcessByLayer } = processingModeData;
  const layers: string[] = pathPlanning === PATH_PLANNING.CUSTOM && isProcessByLayer ? layerOrder : [];

  /** The file with its look, and what only such elements have. */
  const describeLook = async (item: CanvasDataItem, type: ProcessingTypeDescriptor, values: LaserValues) => {
    const { id = '', x, y, width, height } = item;
    if (type.imageType === 'BITMAP')
      return { x, y, cWidth: width, cHeight: height, type: 'Bitmap', filename: String(item.extraPath) };
    const drawing = { type: type.isFill ? 'Fill' : 'Vector', filename: await files.addDrawing(item) };
    if (type.value !== VECTOR_CUTTING) return drawing;
    const ownLeadIns = leadIns?.get(id);
    const kerf = (values.enableKerf && values.kerfDistance) || 0;
    return { ...drawing, ...(ownLeadIns?.length && { leadIns: ownLeadIns }), kerf };
  };

  const elements: JobElement[] = [];
  const worked: CanvasDataItem[] = [];
  const processingParams: Values[] = [];
  for (const item of items) {
    const record = recordOf(source, item) ?? recordFor(item);
    const type = types.find(({ value }) => value === record?.processingType);
    if (!type) continue;
    const values: LaserValues = valuesInForce(record);
    const head = headOf?.(values);
    elements.push({
      ...elementSettings(values),
      ...(head && { head }),
      layer_id: layers.indexOf(item.layerTag!),
      blockConfig: { displayId: item.id ?? '' },
      ...(await describeLook(item, type, values)),
    });
    worked.push(item);
    processingParams.push({ processingType: type.value, ...values });
  }
  if (!elements.length) throw new JobRefused('ext.nothing_to_process');
  // One over the other, the plates of a picture would only burn its place black.
  const isByLayer = processingModeData.mode === PROCESSING_MODE.SCREEN_PRINT && !isWalkBorder;
  if (isByLayer && new Set(worked.map(({ layerTag }) => layerTag)).size > 1) throw new JobRefused('ext.one_layer');

  await files.addManifest({ ...manifest, elements, processingData: processingModeData });
  return { processingModeData, processingParams, boundingRect: boundsOf(worked), isWalkBorder };
}
