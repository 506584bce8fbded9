import { shallowReactive, type Component } from 'vue';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { MaterialParameters } from '@/platform/transform-material-data';
import type { Material } from '@/protocol/materials';
import type { ProjectRecords } from '@/recovery/copy-records';
import type { CloudProjectActionType } from '@/recovery/sync-names';
import type { ConnectionWay, DeviceExtension, Values } from './device-extension';
import type { JobSide } from './job-side';
import type { CanvasParameters, ProcessingDataSource } from './processing-data-source';

export interface UsedDevice {
  extId?: string;
  snCode?: string;
  power?: number | number[];
  /** Milliseconds, or "yyyy_MM_dd_HH_mm_ss" from earlier versions. */
  updateTime?: string | number;
  [key: string]: unknown;
}

/** How another machine becomes the current one. */
export interface SwitchOptions {
  onDone?(): unknown;
  /** The user was asked, and stays with the machine before. */
  onCancel?(): unknown;
  /** False for a project's first machine when the project brings its parameters along. */
  rebuildData?: boolean;
  /** Those in which a machine is chosen. */
  closeDialogs?: boolean;
}

/**
 * The machine that the tab works with, and the packages that are installed. Its store hands itself in, so all that it
 * offers is here under its own name.
 */
export interface DeviceSide {
  ext: DeviceExtension | undefined;
  dataSource: ProcessingDataSource | undefined;
  /** Of the current machine; empty while there is none. */
  currentInstanceId: string;
  isEmptyDevice: boolean;
  /** What the current machine has reported last, with its `guideUrl` and `guideConfig`. */
  currentData: Values | undefined;
  /** The same, or an empty record. */
  deviceInfo: Values;
  extId: string | undefined;
  currentPower: number | number[];
  /** The garment printer is chosen, which has no layers and no laser. */
  isTjDevice: boolean;
  wifiConnect: boolean;
  /** Some machine of this view works on a job. */
  hasProcessing: boolean;
  /** What the current package asks of its machine's version. */
  versionMatchConfig: { heartbeat?: boolean; wifiStrength?: boolean; wifiSetLimit?: boolean };
  extList: { extId: string; name?: string; alias?: string[]; machineType?: string }[];
  /** By extension id and serial number, joined by a colon. */
  usedDevices: Record<string, UsedDevice>;
  /** Other machines than the current one, the last used first. */
  switchDevice: UsedDevice[];
  getExtById(instanceId: string): DeviceExtension | undefined;
  getCurrentDataById(instanceId: string): Values | undefined;
  getNameById(extId?: string): string | undefined;
  getExtCoverById(extId: string): string | undefined;

  updateUsedDevices(): Promise<unknown>;
  loadExt(instanceId: string, device?: UsedDevice): Promise<DeviceExtension | null | undefined>;
  updateCurrentInstanceId(ext: DeviceExtension | null | undefined, options?: SwitchOptions): Promise<unknown>;
  /** Fits parameters of canvases to the current machine. Those in `left` fit it already. */
  setLastDisplayData(
    projectData?: Map<string, CanvasParameters>,
    transformParams?: unknown,
    localMaterials?: { id?: unknown }[],
    left?: unknown,
  ): Promise<void>;
  updateCurrentData(report: Values): Promise<unknown>;
  /** Connects with the first way that leads to the machine. */
  connectExtByList(ways: ConnectionWay[] | undefined, options: Values): Promise<DeviceExtension>;
  tryToConnectExt(ext: DeviceExtension, from: string): Promise<unknown>;
  updateConnectVisible(visible: boolean): void;
  toggleConnectModalVisible(visible: boolean): void;
  /** Whether there is anything to set for a whole job. The panel says so, the Process button shows it. */
  processSettingEntranceVisible: boolean;
  toggleProcessEntranceVisible(visible: boolean): void;
  /** Sets the job's clock to the machine's own. */
  correctTime(ext: DeviceExtension): Promise<unknown>;
  checkExtShouldUpdate(instanceId: string): Promise<unknown>;
  downloadExt(options: { instanceId: string; callback?: () => void }): Promise<unknown>;
  /** Puts a package where the updater finds it; answers the extension's id. */
  addExtFile(file: File): Promise<string>;
  checkDisplayIsInArea(): void;
  /** The selected texts have this font now. A machine's guide may have asked for it. */
  setTextFontFamily(family: string): void;
}

export interface MaterialSide {
  localMaterial: Material[];
  /** Those that the machine can process in the canvas's mode, in its own words; the first stands for none. */
  materialList: Material[];
  /** The chosen one burns easily. */
  isDangerousMaterial: boolean;
  /** For whom materials are converted. */
  transformParams: MaterialParameters;
  /** The control of the processing mode is marked: a recognised material has changed it. */
  isShowSwitchModeEffect: boolean;
  setSwitchModeEffect(isShown: boolean): void;
  /** The user's choice for the canvas, and a step of the history. */
  updateMaterial(id: unknown): void;
  /** The same without a step. It warns of what burns easily. */
  setMaterialData(id: unknown, options?: { warns?: boolean }): void;
  /** The canvas has it already, but not what is known of it now. */
  refreshMaterial(id: unknown): void;
  sortLocalMaterial(id: unknown): void;
  /** From which the user chooses what lies on the machine. */
  showLibrary(): void;
  cancelRecognitionMaterial(): void;
  showQrRecommendMaterialModal(visible: boolean): void;
  /** Forget what was recognised on another machine. */
  resetReportData(): void;
  resetImgRecommendMaterialList(): void;
  setReportData(fields: Record<string, unknown>): void;
  importProjectMaterial(list: unknown[], isFromFile?: boolean): unknown;
  updateLocalMaterial(): unknown;
  /** Nobody takes them off the list while this project has them. */
  updateUsingMaterialToCommon(): void;
  identityMaterial(data: unknown): unknown;
  setLaserSource(source: string): void;
  /** Gets the function that sets a value of the canvas. */
  setDeviceFormValuesFn(handler: (key: string, value: unknown) => Promise<void>): void;
}

/** Designs whose texts and pictures come from a table. */
export interface BatchTemplateSide {
  /** For the current canvas; before the wizard is shown. */
  setEntryType(type: 'BATCH_PROCESSING' | 'BATCH_TEMPLATE'): void;
  toggleModalVisible(isVisible: boolean): void;
  /** With `asFiles`, contents of cells come as files in place of texts. */
  getSaveData(request: {
    canvasId: string;
    asFiles?: boolean;
  }): Promise<{ varList?: unknown; importData?: unknown } | undefined>;
  /** Takes the tables over: the stored canvases don't have them any more. */
  setImportBatchData(canvases: CanvasRecord[]): Promise<void>;
  /** Has `read` put contents into the place of addresses, wherever the tables have those. */
  fetchMissing(read: (tables: object) => Promise<void>): Promise<void>;
  /** Elements have come to this canvas, or left it. */
  syncVarListWithCanvas(canvasId: string): void;
  /** Something of it is in no file. */
  hasChanged(): boolean;
  /** Called when the document is made; the answer, when it is on the disk. */
  noteSaving(): () => void;
  /** Steps of the table, while it is on the screen. */
  undoTable(): void;
  redoTable(): void;
  /** Rows from which a piece can be made, each with the last job that was to make it, be it on another computer. */
  getCompleteRows(
    canvasId?: string,
  ): { templateId: string; order: number; job?: { id: string; isFinished: boolean }; isElsewhere?: boolean }[];
  /** The numbers of the others, written out. */
  getRowsLeftOut(canvasId?: string): string;
  /** Columns that no piece can show, since their element is gone. */
  getColumnsLost(canvasId?: string): string;
  /** What the row has now, for `made` of its job. */
  readRow(templateId: string, canvasId?: string): Record<string, string>;
  noteRowJob(
    templateId: string,
    job: { id: string; isFinished: boolean; made?: Record<string, string> },
    canvasId?: string,
  ): void;
  finishRowJob(jobId: string): void;
  /** What was made since that revision, for `addPieces` of the page that opens another version of the project. */
  getPiecesSince(revision: number): object;
  /** True when the project didn't know of them. */
  addPieces(pieces: object): boolean;
  /** What another computer has noted, by canvas as it is stored. Both knew the same at that revision. */
  mergePieces(ledgers: Record<string, unknown>, revision: number): void;
  /** Settles when other computers can know what was noted here, and what they have noted is known here. */
  shareRows(): Promise<void>;
  /** Gives the function that takes it back. */
  restartRows(canvasId?: string): () => void;
  /** Shows a row's piece on a canvas of its own to whoever works with it. */
  withRow<Result>(templateId: string, use: (canvas: QCanvas, ids: string[]) => Promise<Result>): Promise<Result>;
  takeRowPicture(templateId: string, side: number): Promise<HTMLCanvasElement | undefined>;
  importSmartDisplays(request: { canvas: QCanvas; varList: unknown; customDisplays: unknown }): Promise<{
    newVarList: unknown;
    newDisplaysIds: Record<string, string[]>;
    addShapeResult: Record<string, ElementRecord[]>;
  }>;
  replaceSmartDisplays(request: { canvas: QCanvas; newVarList: unknown }): Promise<Record<string, string[]>[]>;
  importCurrentDisplays(request: { canvas: QCanvas; varList: unknown; originDisplays: ElementRecord[] }): Promise<{
    currentCanvasDisplaysIds: string[][];
    newVarList: unknown;
  }>;
  replaceDisplays(request: {
    canvas: QCanvas;
    newVarList: unknown;
    currentCanvasDisplaysIds: string[][];
  }): Promise<string[][]>;
}

/** Colours that a canvas uses, remembered while another canvas is shown. */
export interface ColourSide {
  tryCachePreCanvasColor(): void;
  activeCanvasColor(canvasId: string): void;
  removeCanvasColor(canvasId: string): void;
}

export interface AiImageSide {
  useEnhanceTaskQueue(maxTasks: number): unknown;
  useAiFilterQueue(maxTasks: number): unknown;
  /** The project is open: pictures that were begun before this page arrive here. */
  goOnWithTasks(): void;
  /** The tab closes: what its pictures cost is given back where they haven't come yet. */
  callOffTasks(): Promise<void>;
  enableEnhance(file: File): Promise<boolean>;
  /** Stands beside the canvas's own effects in the filter panel. */
  filterPanel: Component;
  /** The balance that AI tools are paid from. */
  userCredits: number;
  initUserCredits(): Promise<unknown>;
  /** The address of the page that explains them. */
  creditsRules: string | undefined;
  /** Opens a page of the maker's with the user signed in; "credits_buy" is the one that sells credits. */
  openAuthUrl(url: string, kind?: string): unknown;
  /** Opens the panel for new pictures with vector drawings chosen; absent without that panel. */
  openForShapes: (() => void) | undefined;
}

/** Projects that lie in the user's space online, and come to lie there. */
export interface CloudSide {
  /** The save command: into the project's file or the cloud, or where the user wants it. */
  handleSaveProject(): Promise<void>;
  /** Whether the cloud has all that the project has; nothing for one that isn't there, or wasn't compared with it yet. */
  hasLatest(): Promise<boolean | undefined>;
  /** Sends what has changed now, rather than soon. Settles when it is there, or can't be for the moment. */
  share(): Promise<void>;
  /** Tells the user when the project was changed there from elsewhere. */
  tellNewerVersion(): Promise<void>;
  /** Closes the tab when everything is saved; otherwise it stays. */
  closeProjectUploadToCloud(): Promise<void>;
  getCloudProjectDetail(cloudProjectId: string): Promise<ProjectRecords | undefined>;
  /** A project from the cloud is shown. `isWorkedOn`: it may not be any more what the cloud has. */
  noteOpened(isWorkedOn: boolean): Promise<void>;
  firstUploadProject(kind?: CloudProjectActionType, oldFileId?: string): Promise<boolean>;
  /** A project has come back after a crash. */
  cloudProjectDisasterRecovery(): Promise<void>;
  /** The tab closes with everything saved: lists of projects shall show it as it is. */
  sendLastCover(): Promise<void>;
}

/** What the areas do for others, each with its feature. Whoever hands in one of these gives all of it. */
export interface Services {
  device: DeviceSide;
  job: JobSide;
  materials: MaterialSide;
  batchTemplate: BatchTemplateSide;
  colours: ColourSide;
  aiImages: AiImageSide;
  cloud: CloudSide;
  /** The tool for lead lines, which a cutter's package may fill in when it opens it. */
  leadLines: object;
  /** Which dialogs with hotkeys of their own are open. Several areas have some. */
  dialogs: { mockupVisible?: boolean; endMockup?(): Promise<void>; batchTemplateVisible?: boolean };
}

/**
 * Areas that the project works with but doesn't own. The members of a store may be given as getters. An area that isn't
 * there has no members: what it would do doesn't happen, and stored data of it is kept. Without jobs, machines connect
 * and their panel has no forms.
 */
export type Neighbours = { [Area in keyof Services]: Partial<Services[Area]> };

export const neighbours: Neighbours = shallowReactive<Neighbours>({
  device: {},
  job: {},
  materials: {},
  batchTemplate: {},
  colours: {},
  aiImages: {},
  cloud: {},
  leadLines: {},
  dialogs: {},
});
