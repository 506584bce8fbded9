import { shallowReactive } from 'vue';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { DeviceExtension } from './device-extension';
import type { JobSide } from './job-side';

/** Parameters of one canvas: the mode's own values and, by id, those of its elements. */
export interface CanvasParameters {
  mode?: string;
  data?: Record<string, { material?: unknown; [key: string]: unknown }>;
  displays?: Map<string, { data?: Record<string, { materialType?: unknown }>; [key: string]: unknown }>;
  [key: string]: unknown;
}

/** Processing parameters of all canvases and elements. */
export interface ProcessingDataSource {
  canvasId?: string;
  currentDevice?: unknown;
  /** A new map of new records at every reading. */
  readonly projectData: Map<string, CanvasParameters>;
  readonly data?: Record<string, CanvasParameters | undefined>;
  /** Ids or records of the selected elements. */
  readonly elements?: { id: string }[];
  setProjectData?(data: unknown, canvases: CanvasRecord[], schemes: unknown[], ext: unknown, fromHistory?: true): void;
  setCanvasData?(canvasId: string, data: unknown): void;
  setDisplays?(request: { sourceCanvasId: string; targetCanvasId: string; displayJSONs: ElementRecord[] }): void;
  removeCanvas?(canvasId: string): void;
  getProcessingData?(): Record<string, ElementRecord>;
  getProcessDataValues?(): Record<string, any>;
  getDisplayCurrentPlanTypeList?(element: unknown): string[];
  setProcessingType?(id: string, value: unknown): void;
  resetObjProcessingData?(id: string, data: unknown): void;
  resetProcessingData?(displays: unknown): void;
  batchUpdateOfficialMaterial?(list: unknown[], stored: unknown[]): unknown;
  batchUpdateCustomProcessData?(stored: unknown[]): unknown;
  setParamTemplateCustomize?(value: unknown): void;
  setMaterialTypeCustomize?(value: unknown): void;
  emit?(event: string): void;
}

export interface UsedDevice {
  extId?: string;
  snCode?: string;
  power?: number | number[];
  /** "yyyy_MM_dd_HH_mm_ss" */
  updateTime?: string;
  [key: string]: unknown;
}

/** The machine that the tab works with, and the packages that are installed. */
export interface DeviceSide {
  ext?: DeviceExtension | null;
  dataSource?: ProcessingDataSource | null;
  /** The garment printer is chosen, which has no layers and no laser. */
  isTjDevice?: boolean;
  extList?: { extId: string; name?: string; alias?: string[] }[];
  /** By extension id, serial number and power, joined by colons. */
  usedDevices?: Record<string, UsedDevice>;
  /** Other machines than the current one, the last used first. */
  switchDevice?: UsedDevice[];
  updateUsedDevices?(): Promise<unknown>;
  loadExt?(extId: string, device: UsedDevice): Promise<DeviceExtension | null | undefined>;
  updateCurrentInstanceId?(
    ext: DeviceExtension | null | undefined,
    onConfirm?: () => void,
    onCancel?: () => void,
    ask?: boolean,
  ): unknown;
  /** Puts a package where the updater finds it; answers the extension's id. */
  addExtFile?(file: File): Promise<string>;
  checkDisplayIsInArea?(): void;
}

export interface MaterialSide {
  localMaterial?: { id?: unknown; [key: string]: unknown }[];
  materialList?: unknown[];
  importProjectMaterial?(list: unknown[]): unknown;
  setMaterialData?(id: unknown, status: unknown): unknown;
}

/** Designs whose texts and pictures come from a table. */
export interface BatchTemplateSide {
  getSaveData?(request: { canvasId: string }): { varList?: unknown; importData?: unknown } | undefined;
  setImportBatchData?(canvases: CanvasRecord[]): unknown;
  syncVarListWithCanvas?(force: boolean): void;
  transformVarList?(list: unknown[]): Record<string, unknown>;
  importSmartDisplays?(request: { canvas: QCanvas; varList: unknown; customDisplays: unknown }): Promise<{
    newVarList: unknown;
    newDisplaysIds: Record<string, string[]>;
    addShapeResult: Record<string, ElementRecord[]>;
  }>;
  replaceSmartDisplays?(request: { canvas: QCanvas; newVarList: unknown }): Promise<Record<string, string[]>[]>;
  importCurrentDisplays?(request: { canvas: QCanvas; varList: unknown; originDisplays: ElementRecord[] }): Promise<{
    currentCanvasDisplaysIds: string[][];
    newVarList: unknown;
  }>;
  replaceDisplays?(request: {
    canvas: QCanvas;
    newVarList: unknown;
    currentCanvasDisplaysIds: string[][];
  }): Promise<string[][]>;
}

/** Colours that a canvas uses, remembered while another canvas is shown. */
export interface ColourSide {
  tryCachePreCanvasColor?(): void;
  activeCanvasColor?(canvasId: string): void;
  removeCanvasColor?(canvasId: string): void;
}

export interface AiImageSide {
  createEnhanceQueue?(concurrency: number): unknown;
  createFilterQueue?(concurrency: number): unknown;
  enableEnhance?(file: File): Promise<boolean>;
}

export interface Neighbours {
  device: DeviceSide;
  /** Empty until the jobs' side is there: machines connect, their panel has no forms. */
  job: Partial<JobSide>;
  materials: MaterialSide;
  batchTemplate: BatchTemplateSide;
  colours: ColourSide;
  aiImages: AiImageSide;
  /** Which dialogs with hotkeys of their own are open. */
  dialogs: { mockupVisible?: boolean; batchTemplateVisible?: boolean };
}

/**
 * Areas that the project works with but doesn't own. Each hands itself in with its feature; the members of a store
 * may be given as getters. What nobody has handed in doesn't happen, and stored data of it is kept.
 */
export const neighbours: Neighbours = shallowReactive<Neighbours>({
  device: {},
  job: {},
  materials: {},
  batchTemplate: {},
  colours: {},
  aiImages: {},
  dialogs: {},
});
