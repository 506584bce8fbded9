import type { ElementRecord } from '@/canvas/model/record';
import type { MaterialParameters } from '@/platform/transform-material-data';
import type { ElementParameters } from '@/protocol/element-parameters';
import type { Material } from '@/protocol/materials';
import type { ProcessingTypeDescriptor, Values } from './device-extension';

/** Parameters of one canvas: the mode's own values and, by id, those of its elements. */
export interface CanvasParameters {
  mode?: string;
  data?: Record<string, { material?: unknown; [key: string]: unknown }>;
  displays?: Map<string, { data?: Record<string, { materialType?: unknown }>; [key: string]: unknown }>;
  [key: string]: unknown;
}

/** How copied elements are processed, for projects that don't know their originals. */
export interface CopiedParameters {
  /** Values of one machine mean something else to another. */
  machine: string;
  material: unknown;
  mode?: unknown;
  displays: Record<string, ElementParameters>;
}

/** Processing parameters of all canvases and elements, as everybody knows them who doesn't keep them. */
export interface ProcessingDataSource {
  canvasId: string;
  /** A new map of new records at every reading. */
  readonly projectData: Map<string, CanvasParameters>;
  /** The records that are worked with, by canvas. */
  readonly data: Record<string, any>;
  /** Ids or records of the selected elements. */
  readonly elements: { id: string }[];

  // ---- of a canvas, the current one unless told
  /** Its mode and device values. */
  getDeviceFormValues(canvasId?: string): Values;
  readonly currentDeviceModeData: Values;
  /** The same without the mode, as they are stored. */
  readonly currentModeData: Values;
  /** What a job is made of, within the limits of the mode. */
  readonly currentDeviceData: { displays: Map<string, ElementParameters> };
  setDeviceFormValues(key: string, value: any, emitFormData?: boolean): void;
  setCanvasData(canvasId: string, data: unknown): void;
  removeCanvas(canvasId: string): void;

  // ---- of elements on the current canvas
  getProcessingData(): Record<string, ElementParameters>;
  /** What the forms show of the selected ones. */
  getProcessDataValues(): Values;
  getDefaultElementValues(): Record<string, Values>;
  /** The record with which an element would begin. */
  setDefaultDisplayData(canvasId: string, element: unknown): ElementParameters;
  getDisplayCurrentPlanTypeList(element: unknown): string[];
  /** In which ways the one selected element can be processed. */
  getSingleElementProcessingTypes(): ProcessingTypeDescriptor[];
  setDisplays(request: {
    sourceCanvasId: string;
    targetCanvasId: string;
    displayJSONs: ElementRecord[];
    copied?: CopiedParameters;
    /** What was copied is meant for the present machine. */
    isOwnMachine?: boolean;
    /** Originals of these ids that are here are others. */
    isFromElsewhere?: boolean;
  }): void;
  setProcessingType(id: string, value: unknown): void;
  /** Elements that can't be processed in their way here get another one. */
  checkProcessingType(): void;
  resetObjProcessingData(id: string, data: unknown): void;
  resetProcessingData(displays: unknown): void;
  updateParamTest(data: unknown): void;
  /** They look as they are processed. */
  showProcessing(ids: readonly string[]): void;

  // ---- of the whole project
  setProjectData(
    data: unknown,
    canvases: { id: string; displays: object[] }[],
    schemes: unknown[],
    ext: unknown,
    fromHistory?: true,
  ): void;
  batchUpdateOfficialMaterial(list: Material[], stored: Material[], parameters?: MaterialParameters): void;
  batchUpdateCustomProcessData(stored: unknown[]): unknown;
  setParamTemplateCustomize(value: unknown): void;
  setMaterialTypeCustomize(value: unknown): void;
  /** For `resetData`, should the user come back to the machine that is left now. */
  whatIsLeft(): unknown;
  resetData(canvases: unknown[], parameters: unknown, materialsById: Record<string, unknown>, left?: unknown): void;

  emit(event: string): void;
  on(event: string, listener: () => void): void;
  off(event: string, listener: () => void): void;
}
