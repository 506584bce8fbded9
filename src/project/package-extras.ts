import type { Component } from 'vue';
import type { ElementRecord } from '@/canvas/model/record';
import type { PROCESSING_EVENT, QUERY_PROCESSING_PROGRESS_TYPE } from '@/protocol/processing';
import type { DeviceExtension, Values } from './device-extension';

/**
 * What packages from the service may bring besides; no package here has any of it, and a new one needs none. The
 * application asks for each before it uses it.
 */
export interface PackageExtras {
  // the machine and its connection
  readonly contentId?: string;
  readonly ip?: string;
  onDisconnectDevice?(): void;
  readonly disableGuideWifiNotify?: boolean;
  readonly supports_5G_WIFI?: boolean;

  // parameters and materials
  afterDisplayPlanTypeChange?(change: { displayId: string; newParameter: Values; oldParameter: Values }): void;
  onDeviceValueChange?(change: { prevData: Values; nextData: Values }): void;
  excludeParamOperation?(key: string): boolean;
  /** Where the last picture with a code is kept, below the data folder. */
  qrCodeImgSavePath?: string;
  onMaterialChange?(material: Values): void;
  /** Splits a picture into what each colour of the material needs; there when the configuration says `supportColorSeparation`. */
  colorEngraveImgCut?(elementId: string, onDone: () => void): unknown;

  // the job
  afterWriteFile?(isWritten: true, hasFailed: boolean): void;
  transformGcode?(path: string): Promise<string>;
  readonly isInTjProcessing?: boolean;
  handleProcessingTaskStatus?(status: PROCESSING_EVENT): PROCESSING_EVENT;
  readonly curve?: { ui: { CurveModal?: Component } };
  readonly supportTaskId?: boolean;
  readonly noRoute?: boolean;
  readonly noResetTaskId?: boolean;
  readonly hasCancelProcess?: boolean;
  readonly disableInPreviewHeader?: boolean;
  readonly isScreenPrintLayerProcess?: boolean;
  readonly segmentedProcess?: { index: number };
  readonly updateQueryProcessingProcessType?: QUERY_PROCESSING_PROGRESS_TYPE;
  readonly util?: { handlePathPlanning?(values: Values, mode: string): void };
  readonly taskDetails?: { processingData?: { mode?: string } };
  updateLayerOrderData?(): void;
  changeTotalTime?(): void;
  checkNeedPreviewStep?(stepName: string): boolean;
  checkCurrentTask?(ext: DeviceExtension): void;
  onPreviewMesageEvent?(message: { type: string; data?: unknown }): void;
  handleMqttMessage?(message: Values): void;
  getExtraGtmInfo?(): Values;
  goToZCoord?(): unknown;

  // the drawing
  checkDisplayIsInArea?(): Promise<unknown>;
  handleProjectOpened?(data: unknown): unknown;
  setCustomProjectData?(data: unknown): void;
  onElementsAdded?(records: ElementRecord[]): void;
  onElementsRemoved?(records: ElementRecord[]): void;
  onElementsSelected?(summary: ElementRecord): void;
  onElementsMoveEnd?(summary: ElementRecord): void;
  readonly historyManager?: { undo?(canvasId: string): unknown; redo?(canvasId: string): unknown };
  readonly centralAxis?: { updateCentralAxisStatus(visible: boolean): void };
  delLocalPic?(): void;

  // printers
  /** Where the printer can reach, in millimetres. */
  getPrintAvailableArea?(): { x: number; y: number; width?: number; height?: number } | null | undefined;
  /** Whether blank stretches of a design are left out, and from which height on. */
  getJumpWhiteData?(): { jumpWhite?: boolean; maxSpace?: number } | undefined;
  checkElementInFrame?(options: { ids?: string[]; useAutoPosition: boolean }): Promise<unknown>;
  checkerStart?(): Promise<boolean>;
  initTaskLoop?(): void;
  getPrintSourceImage?(source: unknown): Promise<unknown>;

  // batches
  readonly batchProcess?: { isBatchProcess: boolean; batchProcessNum?: number; batchProcessData?: Values };
}
