import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { DeviceApiEntry, DeviceApis, MachineHandle } from '@/bridge/device-types';
import { BaseExtension } from '@/devices/extension/base-extension';
import type {
  BuildResult,
  Contexts,
  DeviceExtension,
  DeviceInfo,
  ExtensionConfig,
  UploadOptions,
  Values,
} from '@/project/device-extension';
import type { JobTask } from '@/platform/tasks';
import type { JobManifest, JobResult } from '@/protocol/job-manifest';
import { ERROR_MESSAGE, PROCESSING_EVENT, PROCESSING_MODE, type CONNECT_TYPE } from '@/protocol/processing';
import { COMMAND, FRAME_FILE, type MachineStatus } from '../../simulator/machine/commands';
import { Camera, whyNoPicture } from './camera';
import { commandEntries, MachineConnection, quote } from './connection';
import { findFirmware, installFirmware, type OfferedFirmware } from './firmware';
import { JobRefused, writeJobFolder, type JobSource } from './job-folder';
import { tellFinishedJob } from './job-notice';
import { RowJobs } from './row-jobs';
import { confirmJob, isNetworkMachine, sendFile } from './sending';
import { isWithin, SurfaceMeasuring } from './surface/measuring';

/** Below the folder of the view's temporary job. */
const SOURCE_FOLDER = 'originalData/';
/** In pixels, of the picture that job lists show. */
const PREVIEW_SIDE = 400;
const CURVED: Record<string, string> = {
  [PROCESSING_MODE.CURVE_PROCESS]: 'genCurveGcodeSync',
  [PROCESSING_MODE.LASER_CYLINDER]: 'genCylCurveGcodeSync',
};
const JOB_STATES: string[] = [
  PROCESSING_EVENT.BEFORE_START,
  PROCESSING_EVENT.START_PROCESS,
  PROCESSING_EVENT.PAUSE_PROCESS,
];
const FRAMING: string[] = [PROCESSING_EVENT.FRAME_READY, PROCESSING_EVENT.FRAME_WORKING];

/** A machine that understands our commands: connecting, building, sending and following jobs are the same for all. */
export class MachineExtension extends BaseExtension {
  override readonly version = EXTENSION_VERSION;
  protected machine?: MachineConnection;
  readonly camera = new Camera(this.contexts, () => this.connection);
  /** In the mode that makes a piece of each row. */
  readonly rowJobs = new RowJobs(this.contexts.appContext);
  readonly surface = new SurfaceMeasuring(() => this.connection);
  private result?: JobResult;
  private isLost = false;

  constructor(contexts: Contexts, config: ExtensionConfig) {
    super(contexts, config);
    this.reactiveData.walkBorder.enable = true;
  }

  // ---- connecting

  override getProtocolConfig(): DeviceApiEntry[] {
    return commandEntries;
  }

  override updateVersionMatchConfig() {
    return { heartbeat: true, wifiStrength: true, wifiSetLimit: true };
  }

  get isDangerousMaterial(): boolean {
    return this.contexts.appContext.isDangerousMaterial;
  }

  override get apis(): DeviceApis {
    return this.machine?.named ?? {};
  }

  override async init(connection: MachineHandle, type: CONNECT_TYPE): Promise<Partial<DeviceInfo>> {
    await super.init(connection, type);
    this.machine = new MachineConnection(connection);
    const { snCode, power, name, version } = await this.machine.facts();
    return { snCode, power, name, version };
  }

  override async onConnected(): Promise<void> {
    this.isLost = false;
    this.connected = true;
    const { extId, snCode, productID, power, name, version, type, connectIdentity } = this.deviceInfo;
    const connectList = this.getConnectList({ id: connectIdentity, type });
    this.deviceInfo = { connectList };
    const table = this.contexts.appContext.indexedDBWrapper;
    const shouldShowGuide = (await table.get(this.usedInstanceId))?.shouldShowGuide ?? true;
    this.deviceInfo = { shouldShowGuide };
    await this.updateUsedDevice({
      ...{ extId, snCode, productID, power, name, version, type, connectIdentity, connectList },
      ...{ machineType: this.machineType, shouldShowGuide },
    });
    // A job may run that another page has started, or this one before it was loaded again.
    const report = await this.askStatus();
    if (!(await this.resumeJob(report))) return this.follow(report);
    // Somebody may have paused it meanwhile.
    const now = await this.askStatus();
    this.follow(now);
    this.generateProcessingTask(now.status as PROCESSING_EVENT).catch(error => console.warn('=> job list', error));
  }

  /** What the machine has told by itself since it was asked. */
  private newerStatus: MachineStatus | undefined;

  /** Each change is told once: an answer that comes after it must not take it back. */
  private async askStatus(): Promise<MachineStatus> {
    this.newerStatus = undefined;
    const answer = JSON.parse(await this.machine!.ask('status')) as MachineStatus;
    return this.newerStatus ?? answer;
  }

  /** The list of jobs hears from the page that began a job, also when that page was loaded anew. Whether it was. */
  private async resumeJob({ status, taskId }: MachineStatus): Promise<boolean> {
    if (!JOB_STATES.includes(status) || !taskId || taskId === this.currentTask) return false;
    const { projectId, processingStore, utils } = this.contexts.appContext;
    const jobs: Values[] = await utils.taskManager.readTaskList();
    const own = jobs.find(job => job.id === taskId && job.projectId === projectId);
    if (!own) return false;
    const { totalTime = -1 } = own;
    utils.taskManager.resumeTask(this.deviceInfo.snCode, taskId);
    processingStore.addState(this.instanceId);
    Object.assign(processingStore.data[this.instanceId], { taskId, totalTime, hasGenerateTotalTime: totalTime });
    this.hasUploadGcode = true;
    return true;
  }

  /** Whether the project is worked on for this machine. */
  private isActive = false;

  override onActive(): void {
    // One that comes back finds its canvases as it left them.
    if (!this.isActive) this.showArea();
    this.isActive = true;
    // It went on while nobody could hear it.
    if (this.isInProcessing) void this.contexts.appContext.correctTime(this);
    if (this.connected) void this.contexts.appContext.showGuideFromDevice();
  }
  override onInactivate(): void {
    this.isActive = false;
  }
  override onCanvasIdUpdate(): void {
    this.showArea();
  }

  /** The sheet of the canvas is what the machine reaches. */
  private showArea(): void {
    const canvas = this.contexts.appContext.editorStore.canvas as QCanvas | undefined;
    const { width: viewportWidth, height: viewportHeight } = this.config.processingArea.base;
    if (!canvas || (canvas.viewport.worldWidth === viewportWidth && canvas.viewport.worldHeight === viewportHeight))
      return;
    canvas.resizeViewport({ viewportWidth, viewportHeight });
  }

  override async updateUsedDevice(fields: Values): Promise<void> {
    const updateTime = Date.now();
    await this.contexts.appContext.indexedDBWrapper.add({ instanceId: this.usedInstanceId, ...fields, updateTime });
  }

  override async initDeviceInfo(): Promise<void> {
    if (!this.machine || !this.connected) return;
    const { name, version } = await this.machine.facts();
    const wifiAddress = await this.machine.ask('address').catch(() => '');
    const { connectIdentity } = this.deviceInfo;
    // One that is reached over the network is in a network, whatever its Wi-Fi says.
    const otherAddress = isNetworkMachine(connectIdentity) ? connectIdentity : '';
    this.deviceInfo = { name, version, ip: wifiAddress.replace('0.0.0.0', '') || otherAddress };
  }

  override async onPageActive(needInitDeviceInfo?: boolean): Promise<void> {
    if (needInitDeviceInfo) await this.initDeviceInfo();
  }

  override onDisconnect(error?: unknown): void {
    if (!this.connected) return;
    this.isLost = true;
    if (this.isInProcessing) void this.generateProcessingTask(PROCESSING_EVENT.DISCONNECT);
    super.onDisconnect(error);
    this.deviceInfo = { currentStatus: PROCESSING_EVENT.DISCONNECT };
  }

  findFirmware(): Promise<OfferedFirmware | undefined> {
    return findFirmware(this.contexts, this.id, this.deviceInfo.version);
  }

  override async checkFirmwareShouldUpdate(): Promise<{ shouldUpdate: boolean }> {
    return { shouldUpdate: (await this.findFirmware()) !== undefined };
  }

  /** The machine starts anew with it; the connection comes back by itself. */
  async updateFirmware(image: Uint8Array, onProgress: (fraction: number) => void): Promise<void> {
    if (this.isInProcessing) throw new Error('The machine is at work.');
    await installFirmware(this.contexts, this.connection, { image, modelId: this.id, onProgress });
    if (!this.connected) this.contexts.appContext.tryToConnectExt('firmware');
  }

  /** What no machine can show or store. */
  checkCharValidity(name: string | undefined, messageKey: string): void {
    if (name && /["\r\n]/.test(name))
      this.contexts.appContext.showMessage({
        contentI18nKey: messageKey,
        type: 'warning',
        instanceId: this.instanceId,
      });
  }

  // ---- following

  override deviceCmdParsing(message: string | Uint8Array): void {
    if (typeof message !== 'string' || !message.startsWith(`${COMMAND.status} {`)) return;
    try {
      this.newerStatus = JSON.parse(message.slice(COMMAND.status.length)) as MachineStatus;
      this.follow(this.newerStatus);
    } catch {
      // A line that was cut off on its way; the next one comes within a second.
    }
  }

  /** Seconds that the machine has worked on its job. */
  private worked = 0;

  async correctionProcessingTime(): Promise<{ time: number }> {
    return { time: this.worked };
  }

  protected follow({ status, progress, taskId, time }: MachineStatus): void {
    const isJob = JOB_STATES.includes(status);
    this.worked = time;
    this.reactiveData.isInProcessing = isJob;
    if (isJob || status === PROCESSING_EVENT.FINISH_PROCESS) this.reactiveData.processing.processingPercent = progress;
    const { currentStatus, taskId: known } = this.deviceInfo;
    if (currentStatus === status && (!taskId || known === taskId)) return;
    if (status === PROCESSING_EVENT.FINISH_PROCESS) this.rowJobs.finish();
    this.deviceInfo = { currentStatus: status as PROCESSING_EVENT, ...(taskId && { taskId }) };
  }

  // ---- the camera, which sees the whole bed

  getCurrentArea() {
    return { angle: 0, offsetX: 0, offsetY: 0 };
  }

  getCurrentAreaWithBgImage() {
    return { offsetX: 0, offsetY: 0, ...this.config.processingArea.base };
  }

  readonly smartComposing: DeviceExtension['smartComposing'] = {
    takePhotoAndRecognize: async isNew => {
      try {
        const { base } = this.config.processingArea;
        return { recognizePath: await this.camera.findFreeRegions(this.instanceId, isNew, base) };
      } catch (error) {
        return { recognizePath: '', errKey: whyNoPicture(error as Error) };
      }
    },
  };

  // ---- building

  protected get jobFolder(): string {
    return this.taskManager.tempTask.gcodeRoot + SOURCE_FOLDER;
  }

  /** What the job says of the machine, beside its elements. */
  protected manifest(): Omit<JobManifest, 'elements'> {
    const { base } = this.config.processingArea;
    const { acceleration, travelSpeed } = this.config;
    const values: Values = this.dataSource?.currentModeData ?? {};
    const { scanDirection, fillPath, greedyTsp, pathPlanning } = values;
    const isCustom = pathPlanning === 'custom';
    const { mode: framingMode, power, speed } = this.walkBorderData;
    return {
      params: {
        ...{ area: { x: 0, y: 0, ...base }, acceleration, travelSpeed: travelSpeed * 60 },
        ...(isCustom && { scanDirection, fillPlanning: fillPath, greedyTsp }),
        framing: {
          ...(framingMode && { mode: framingMode as never }),
          ...(power && { power }),
          ...(speed && { speed: speed * 60 }),
        },
        gc: { size: { w: base.width, h: base.height } },
      },
    };
  }

  /** What a curved job has to know of the workpiece, as a file beside its drawings. */
  private workpiece(): { name: string; params: JobManifest['params']; content: Values } | undefined {
    const { mode, diameter, curve } = this.dataSource.getDeviceFormValues();
    if (mode === PROCESSING_MODE.CURVE_PROCESS && !curve) throw new JobRefused('v2_2.measure_surface_revolution');
    if (mode === PROCESSING_MODE.CURVE_PROCESS)
      return { name: 'surface.json', params: { surfacePath: 'surface.json' }, content: curve };
    if (mode !== PROCESSING_MODE.LASER_CYLINDER) return undefined;
    if (!(diameter > 0)) throw new JobRefused('ext.no_diameter');
    return { name: 'cylinder.json', params: { cylJsonPath: 'cylinder.json' }, content: { diameter } };
  }

  /** Ways by which the beam comes to the outlines of an element. */
  protected leadInsOf(_elementId: string): number[][] {
    return [];
  }

  /** A refusal names the text that tells why. */
  override async parseData(options: { isWalkBorder: boolean }): Promise<void> {
    const { mode } = this.dataSource.getDeviceFormValues();
    if (mode !== PROCESSING_MODE.BATCH_PROCESS_VARIABLES) return this.writeJob(options);
    this.rowJobs.refresh();
    const row = this.rowJobs.next;
    if (!row) throw new JobRefused('v2_2.data_associate_data');
    await this.contexts.appContext.batchTemplateService.withRow!(row.templateId, (canvas: QCanvas, ids: string[]) =>
      this.writeJob(options, { canvas, ids }),
    );
    this.rowJobs.state.prepared = row.templateId;
  }

  private async writeJob({ isWalkBorder }: { isWalkBorder: boolean }, piece?: JobSource['piece']): Promise<void> {
    const { mode } = this.dataSource.getDeviceFormValues();
    const source = {
      ...{ contexts: this.contexts, dataSource: this.dataSource, folder: this.jobFolder },
      types: this.getProcessingTypes({ mode }),
      isCurved: mode in CURVED,
      leadInsOf: (id: string) => this.leadInsOf(id),
      piece,
    };
    const workpiece = this.workpiece();
    const manifest = this.manifest();
    const params = { ...manifest.params, ...workpiece?.params };
    this.dataParser = await writeJobFolder(source, { ...manifest, params }, isWalkBorder);
    // Beyond what was measured nobody knows where the workpiece is.
    if (mode === PROCESSING_MODE.CURVE_PROCESS && !isWithin(this.dataParser.boundingRect, workpiece!.content.area))
      throw new JobRefused('v2_2.objects_outside_processing');
    if (workpiece)
      await this.contexts.deviceContext.fileHelper.exactWriteFile(
        this.jobFolder + workpiece.name,
        JSON.stringify(workpiece.content),
      );
  }

  private async compute(outputFile: string, funcName?: string): Promise<JobResult> {
    const { kvq } = this.contexts.deviceContext;
    kvq.activeGcodeGenerate();
    return (await kvq.genGCode({ inputDir: this.jobFolder, outputFile, ...(funcName && { funcName }) })) as JobResult;
  }

  override readonly gcodeBuilder: DeviceExtension['gcodeBuilder'] = {
    processGcode: async (): Promise<BuildResult> => {
      const { tempTask } = this.taskManager;
      const result = await this.compute(tempTask.gcode, CURVED[this.dataParser?.processingModeData.mode]);
      this.result = result;
      if (result.code !== 0) {
        const known = { outsideArea: 'v2_2.objects_outside_processing', nothingBurns: 'ext.nothing_to_process' };
        if (result.reason) this.warn(known[result.reason]);
        return { code: -1, msg: result.msg };
      }
      return { code: 0, outputFile: tempTask.gcodePath, fileSize: result.fileSize ?? 0, snapShotScale: 4 };
    },
    walkBorderGcode: async () => {
      const { code, msg } = await this.compute(this.taskManager.tempTask.border, 'genFramingSync');
      if (code !== 0) throw new Error(msg);
    },
  };

  override async estimatedTime(): Promise<number> {
    return Math.round(this.result?.duration ?? 0);
  }

  override async killGcodeWorker(): Promise<void> {
    await this.contexts.deviceContext.kvq.killGcodeGenerate();
  }

  override async getProcessPreviewShot(): Promise<void> {
    const { canvas } = this.contexts.appContext.editorStore;
    const shot = await canvas.getDisplayLayerShot({ targetSize: { width: PREVIEW_SIDE, height: PREVIEW_SIDE } });
    const url = shot?.canvas?.toDataURL('image/png');
    if (url) await this.contexts.deviceContext.fileHelper.writeData(this.taskManager.tempTask.preview, url);
  }

  /** The job that the machine has, which the project may have left behind. */
  override postOriginGcode2GcodeViewer(): void {
    const { gcodePath } = this.taskManager.getTask(this.deviceInfo.snCode);
    // One that another computer has sent can't be drawn.
    const gcode = this.contexts.deviceContext.fs.isExists(gcodePath) ? gcodePath : [];
    window.postMessage({ type: 'gcode', data: { gcode } }, location.origin);
  }

  override async exportGcode(path = ''): Promise<void> {
    const { fileHelper } = this.contexts.deviceContext;
    const name = this.contexts.appContext.projectName.replace(/\.[^.]*$/, '') || 'job';
    const save = { defaultPath: `${name}.gc`, filters: [{ name: 'G-code', extensions: ['gc'] }] };
    await fileHelper.saveLargeFile(path || this.taskManager.tempTask.gcodePath, `${name}.gc`, true, {
      save,
      saveAs: true,
    });
  }

  // ---- sending

  /** A job of its own folder, so that nothing changes it while the machine works. */
  override async genTaskId(): Promise<string> {
    const { fs } = this.contexts.deviceContext;
    const { snCode } = this.deviceInfo;
    const { tempTask } = this.taskManager;
    const before = this.againProcess ? this.taskManager.getTask(snCode) : tempTask;
    const copied = [
      [before.gcodePath, 'gcodePath'],
      [before.borderPath, 'borderPath'],
      [before.previewPath, 'previewPath'],
      [before.manifest, 'manifest'],
    ] as const;
    const { appContext } = this.contexts;
    const task = appContext.utils.taskManager.createTask(this.id, snCode);
    await fs.ensureDir(task.gcodeRootPath);
    for (const [from, to] of copied) if (fs.isExists(from)) await fs.copyFile(from, task[to]);
    return task.id as string;
  }

  private cancelSending?: () => void;

  override async uploadGCode(
    onStart: (write: () => Promise<void>) => Promise<void>,
    onCheckFail: (reason: unknown) => void,
    { onProgress, gcode, isFullPath, isImportGcode }: UploadOptions,
  ): Promise<void> {
    const refusal = this.whyBusy();
    if (refusal) {
      this.warn(refusal);
      onCheckFail(refusal);
      return;
    }
    const { fs, appDataPath } = this.contexts.deviceContext;
    let isCancelled = false;
    let stopSending = () => {};
    // Whoever cancels before the machine has been told to begin never sees it begin.
    const cancelled = new Promise<never>((_, fail) => {
      this.cancelSending = () => {
        isCancelled = true;
        stopSending();
        fail(ERROR_MESSAGE.CANCEL);
      };
    });
    cancelled.catch(() => {});
    const write = async () => {
      // A file from elsewhere takes no job's place.
      const task = isImportGcode ? this.taskManager.tempTask : this.taskManager.getTask(this.deviceInfo.snCode);
      if (gcode) await fs.copyFile(isFullPath ? gcode : `${appDataPath}/${gcode}`, task.gcodePath);
      const onCancel = (stop: () => void) => {
        stopSending = stop;
        if (isCancelled) stop();
      };
      const sending = { path: task.gcode, name: `${task.id || 'job'}.gcode`, onProgress, onCancel };
      const sent = sendFile(this.contexts, this.machine!, sending);
      sent.catch(() => {});
      await Promise.race([sent, cancelled]);
      await Promise.race([confirmJob(this.contexts, this.machine!, task.gcode), cancelled]);
    };
    try {
      await onStart(write);
      // Without the job's screens nobody could stop it from here: its owner presses the machine's button.
      if (isImportGcode) return;
      await this.beforeStart(this.taskManager.getTask(this.deviceInfo.snCode));
      if (isCancelled) throw ERROR_MESSAGE.CANCEL;
      this.rowJobs.begin();
      this.follow({ status: PROCESSING_EVENT.BEFORE_START as never, progress: 0, taskId: this.currentTask, time: 0 });
      await this.machine!.command('start', quote(this.currentTask));
    } finally {
      this.cancelSending = undefined;
    }
  }

  /** The machine has the job, and is told next to begin. */
  protected async beforeStart(_task: JobTask): Promise<void> {}

  private get currentTask(): string {
    return this.taskManager.getTask(this.deviceInfo.snCode).id;
  }

  /** The text that tells why the machine can't take a job now. */
  private whyBusy(): string | undefined {
    if (!this.connected || !this.machine) return 'device.status.please_connect_device';
    if (this.isInProcessing) return 'device.km610.device_working_please';
    return FRAMING.includes(this.deviceInfo.currentStatus) ? 'device.process.in_walk_border_status' : undefined;
  }

  override async cancelUploadGCode(): Promise<void> {
    this.cancelSending?.();
  }

  // ---- rows

  get originBatchTemplateData(): Values[] {
    return this.rowJobs.state.rows;
  }
  get batchTemplateStatus() {
    return this.rowJobs.status;
  }
  skipBatchTemplate(order: number): void {
    const { processing } = this.reactiveData;
    processing.batchTemplateSkip = [...(processing.batchTemplateSkip ?? []), order];
    this.rowJobs.pass(order);
  }

  // ---- running

  private async whileTrue(flag: string, run: () => Promise<void>): Promise<void> {
    this.reactiveData[flag] = true;
    try {
      await run();
    } finally {
      this.reactiveData[flag] = false;
    }
  }

  override pauseProcessing(): Promise<void> {
    return this.whileTrue('pauseProcessingLoading', () => this.connection.command('pause'));
  }
  override continueProcess(): Promise<void> {
    return this.whileTrue('pauseProcessingLoading', () => this.connection.command('resume'));
  }
  override cancelProcessing(): Promise<void> {
    return this.whileTrue('cancelProcessingLoading', () => this.connection.command('stop'));
  }

  protected get connection(): MachineConnection {
    if (!this.machine || this.isLost) throw new Error('The machine is not connected.');
    return this.machine;
  }

  override async startWalkBorder(gcode: string): Promise<void> {
    const refusal = this.whyBusy();
    if (refusal) {
      this.warn(refusal);
      throw Object.assign(new Error(refusal), { code: -1 });
    }
    const path = `${this.taskManager.tempTask.gcodeRoot}${FRAME_FILE}`;
    await this.contexts.deviceContext.fileHelper.exactWriteFile(path, gcode);
    await sendFile(this.contexts, this.connection, { path, name: FRAME_FILE });
    await this.connection.command('frame');
  }

  override async stopWalkBorder(): Promise<void> {
    await this.connection.command('stop');
  }

  /** What lists of jobs show of it. */
  protected describe(task: JobTask): Values {
    const { projectId, projectName, projectStore, generateTotalTime } = this.contexts.appContext;
    return {
      ...{ id: task.id, projectId, extInstanceId: this.instanceId, deviceName: this.deviceInfo.name },
      ...{ fileName: projectName, filePath: projectStore?.path ?? '', totalTime: generateTotalTime, manualSet: false },
      ...{ imgUrl: task.previewPath, imgThumbUrl: task.previewPath },
    };
  }

  override async generateProcessingTask(status: PROCESSING_EVENT): Promise<void> {
    const { commonEventNames, postMessageToMain } = this.contexts.deviceContext;
    const { snCode, taskId } = this.deviceInfo;
    const task = this.taskManager.getTask(snCode);
    const id = taskId || task.id;
    if (!id) return;
    const { FINISH_PROCESS, CANCEL_PROCESS, DISCONNECT } = PROCESSING_EVENT;
    const hasStopped = [FINISH_PROCESS, CANCEL_PROCESS, DISCONNECT].includes(status as never);
    await postMessageToMain(commonEventNames.GetProcessTaskInfo, {
      ...{ ...this.describe(task), id, currentStatus: status },
      ...(hasStopped && { finishTime: finishTime() }),
    });
  }

  override pushProcessingStatusToMessageCenter(status: PROCESSING_EVENT): void {
    if (status === PROCESSING_EVENT.FINISH_PROCESS)
      void tellFinishedJob(this, this.contexts).catch(error => console.warn('=> finished job', error));
  }

  protected warn(contentI18nKey: string): void {
    this.contexts.appContext.showMessage({ contentI18nKey, type: 'warning', instanceId: this.instanceId });
  }
}

const finishTime = () => new Date().toLocaleString(undefined, { dateStyle: 'short', timeStyle: 'short' });
