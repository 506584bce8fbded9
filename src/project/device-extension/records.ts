import type { Component } from 'vue';
import type { CanvasPlugin } from '@/canvas/contracts';
import type { PointLike } from '@/geometry/point';
import type { CONNECT_TYPE, MachineType, PROCESSING_EVENT, PROCESSING_MODE } from '@/protocol/processing';

export interface ConnectionWay {
  id: string;
  type: CONNECT_TYPE;
}

/** What the application knows of a machine. Extensions merge what is written to them. */
export interface DeviceInfo {
  instanceId: string;
  extId: string;
  /** As in the configuration, for those who know only this record. */
  productID: string;
  snCode: string;
  /** Watts; several for heads with several sources, 0 for machines without a laser. */
  power: number | number[];
  name: string;
  version: string;
  type: CONNECT_TYPE;
  connectIdentity: string;
  /** All known ways to the machine, the preferred one first. */
  connectList?: ConnectionWay[];
  ip: string;
  /** Reported at once, each change once. */
  currentStatus: PROCESSING_EVENT;
  taskId: string;
  taskList: { taskId: string }[];
  processList: { totalTime: number }[];
  isTjDevice: boolean;
  shouldTryConnect: boolean;
  signalStrength: number;
  [field: string]: unknown;
}

export type Values = Record<string, any>;
export interface Scope {
  min?: number;
  max?: number;
  [attribute: string]: unknown;
}

/** A list, or what it is for an element. */
type ForElement<Item> = Item[] | ((values: { elementValues: Values; deviceValues: Values }) => Item[]);

export interface ProcessingTypeDescriptor {
  value: string;
  label: string;
  /** Whether it makes areas or lines; without it, each element stays what it is. */
  isFill?: boolean;
  color: string;
  fillColor?: string;
  imageType: 'BITMAP' | 'VECTOR';
  modes: string[];
  planType?: string[];
  processHead?: string[];
  keyParameter?: ForElement<string>;
  workHead?: ForElement<string | { name: string; options: { label: string; value: unknown }[] }>;
  omitFields?: (string | ((values: { elementValues: Values; deviceValues: Values }) => string[]))[];
  filterPlanType?(rows: Values[], current: Values, translate?: (key: string) => string): Values[];
}

export interface ExtensionConfig {
  /** The extension's id. */
  id: string;
  /** The code under which the material service knows the model. */
  productID: string;
  machineType: MachineType;
  /** In watts, until the machine has named its own; a list for a head with several lasers that work at once. */
  defaultPower: number | number[];
  /** Its heads differ in power, so the watts stand beside its name. */
  canSwitchPower?: boolean;
  defaultDeviceMode: PROCESSING_MODE;
  processingArea: { base: { width: number; height: number } };
  supportUrls: Record<string, string>;
  cover?: string;
  /** By mode, the text that stands above the drawing. */
  modeMsgTip?: Record<string, unknown>;
  /** By parameter. */
  processingValidator?: Record<string, (value: number) => number>;
  /** False or absent for models without a guide. */
  guideConfig?: any;
  process: {
    /** Machine status to PROCESSING_EVENT; empty when the machine already uses these. */
    processingStateMap: Record<string, PROCESSING_EVENT>;
    enableRepeatProcess: Record<string, boolean>;
    importGcodeTransform?: boolean;
    footerComponent?: Component;
  };
  countTime?: boolean;
  countTimeModes?: string[];
  showEstimateTime?: boolean;
  [field: string]: any;
}

/** What screens follow. Written by dotted path through `updateReactiveData`. */
export interface ReactiveData {
  connected: boolean;
  processingMode: PROCESSING_MODE;
  processing: {
    visible: boolean;
    trapFocus?: boolean;
    isUploadingGCode: boolean;
    /** 0 to 100. */
    uploadPercentage: number;
    /** 0 to 1. */
    processingPercent: number;
    pressButtonRemindVisible: boolean;
    layer: Values[];
    batchTemplateSkip?: number[];
  };
  walkBorder: { enable: boolean };
  setting: { visible: boolean };
  updatePlugin: { shouldUpdate: boolean; hasUpdate: boolean };
  wifiConfigVisible: boolean;
  uploadGcodeVisible: boolean;
  settingModalVisible?: boolean;
  [field: string]: any;
}

/** The project as a job, in millimetres of the work area. */
export interface ParsedJob {
  processingModeData: Values;
  processingParams: Values[];
  boundingRect: { left: number; top: number; width: number; height: number };
  isWalkBorder: boolean;
}

export type BuildResult =
  | {
      code: 0;
      /** Full path; the G-code itself never travels. */ outputFile: string;
      fileSize: number;
      snapShotScale: number;
    }
  /** `msg`: the key of a text, or a sentence. */
  | { code: -1; msg?: string };

export interface UploadOptions {
  tabId?: string;
  autoStart?: boolean;
  onProgress?(fraction: number): void;
  /** A file that the user chose, in place of the built job. */
  gcode?: string;
  isFullPath?: boolean;
  isImportGcode?: boolean;
}

export interface MachinePlugin extends CanvasPlugin {
  updateMode?(mode: string): void;
  refresh?(): void;
  /** What the machine makes beside an element, in millimetres of its canvas. */
  linesBeside?(id: string): PointLike[][];
}
