import { markRaw, ref, shallowRef } from 'vue';
import type { BuildResult, DeviceExtension, ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import type { JobTask } from '@/platform/tasks/job-task';
import {
  DTDeviceMode,
  ERROR_MESSAGE,
  MachineType,
  PROCESSING_EVENT,
  PROCESSING_MODE,
  PROCESSING_STEP_NAMES,
} from '@/protocol/processing';
import { COMMAND, MACHINE_LIMITS, quote, type MachineStatus } from '@/protocol/machine-commands';
import { orders } from '../core/connection';
import type { Job } from '../core/jobs';
import { defineModel } from '../core/model';
import { extensionOf } from '../core/model-extension';
import { JobSending } from '../core/sending';
import DeviceSetting from '../core/ui/device-setting.vue';
import { buildPrint, drawPrint, type FilmPrint } from './film-print';
import { PrintList } from './print-list';
import PrintPreview from './print-preview.vue';
import PrintSettings from './print-settings.vue';

const { LASER_PLANE } = PROCESSING_MODE;
const APPAREL_PRINT = 'APPAREL_PRINT';
const { area, acceleration, travelSpeed } = MACHINE_LIMITS.KM410;
/** Below the folder of the view's temporary job: the next print, and apart from that what is exported. */
const [PRINT, EXPORT] = ['originalData/', 'exportData/'];
/** Below the data folder. */
const pictureOf = (job: string) => `task/${job}/print.png`;

const printing: ProcessingTypeDescriptor = {
  value: APPAREL_PRINT,
  label: 'device.processing_type.apparel_print',
  modes: [LASER_PLANE],
  imageType: 'VECTOR',
  color: '',
};

/** Prints coloured pictures on film for garments, with white ink below them. */
const printer = defineModel({
  config: {
    id: 'KM410',
    productID: 'KM410',
    machineType: MachineType.PRINT,
    defaultPower: 0,
    defaultDeviceMode: LASER_PLANE,
    processingArea: { base: area },
    acceleration,
    travelSpeed,
    supportUrls: {
      guide: '/doc/km410/introduction',
      material: '/doc/km410/films',
      updateLog: '/doc/km410/plug-in',
    },
    modeMsgTip: {},
    guideConfig: false,
    process: { processingStateMap: {}, enableRepeatProcess: { [LASER_PLANE]: true } },
  },
  modes: [{ value: LASER_PLANE, label: 'ext.mode.print', icon: 'mode-plane', image: LASER_PLANE }],
  types: [printing],
  elementValues: { [APPAREL_PRINT]: {} },
  elementFields: {},
  deviceValues: {
    [LASER_PLANE]: {
      material: 0,
      frameWidth: 356,
      frameHeight: 460,
      dpiAndPassNum: '720_1200_8',
      direction: 1,
      whiteInkLayer: 'fill',
      whiteInkShrink: 0,
      feathering: 100,
      colorOfInkVolume: 1,
      whilehithOfInkVolume: 0.75,
      optionalIccFileName: 'default',
      renderingIntent: 'PERCEPTION',
    },
  },
  deviceFields: {},
});

export class Ext extends extensionOf(printer) {
  override readonly ui: DeviceExtension['ui'] = markRaw({ DeviceSetting, ProcessingModeForm: PrintSettings });
  /** Address of the picture that would be printed next. */
  readonly picture = shallowRef('');
  /** Address of the picture of the print that the job's screens follow. */
  readonly begunPicture = shallowRef('');
  readonly isAsleep = ref(false);
  activeView = true;
  protected override readonly orders = { ...orders, withdraw: COMMAND.withdraw };
  private readonly list = new PrintList(this.contexts);
  /** What was prepared, by its folder. */
  private readonly prints: Record<string, FilmPrint> = {};

  constructor(...contexts: ConstructorParameters<ReturnType<typeof extensionOf>>) {
    super(...contexts);
    this.reactiveData.walkBorder.enable = false;
    this.deviceInfo = { isTjDevice: true };
  }

  /** What lies beside the film isn't printed. */
  protected override get sheet() {
    const values: Values = this.dataSource?.currentDeviceModeData ?? {};
    const { frameWidth: width, frameHeight: height } = { ...printer.deviceValues[LASER_PLANE], ...values };
    return { width, height };
  }

  override onViewActive(): void {
    this.activeView = true;
  }
  override onViewInActive(): void {
    this.activeView = false;
  }

  /** A printer that still rests, or ends another print, hasn't begun with the one that these screens show. */
  private readReport(report: MachineStatus): MachineStatus {
    const { currentTask: taskId } = this;
    const waits = report.prints?.some(print => print.taskId === taskId && print.status === 'WAIT_PRINT');
    return waits ? { ...report, taskId, status: PROCESSING_EVENT.BEFORE_START as never, progress: 0, time: 0 } : report;
  }

  protected override follow(told: MachineStatus): void {
    const report = this.readReport(told);
    super.follow(report);
    if (report.prints) this.list.follow(report.prints);
    const status = report.status === PROCESSING_EVENT.SLEEP ? DTDeviceMode.P_SLEEP : DTDeviceMode.P_IDLE;
    this.isAsleep.value = status === DTDeviceMode.P_SLEEP;
    if (this.deviceInfo.status !== status) this.deviceInfo = { status };
  }

  /** The job keeps its picture: the page may show another one by then, or be loaded anew. */
  protected override async fill(job: Job): Promise<void> {
    const picture = fetch(this.picture.value).then(answer => answer.blob());
    const [content] = await Promise.all([picture, super.fill(job)]);
    await this.contexts.deviceContext.fileHelper.writeData(pictureOf(job.task.id), content);
    if (job === this.jobs.current) this.onJobShown(job);
  }

  protected override onJobShown({ task }: Job): void {
    const { appDataPath, makeFilePath } = this.contexts.deviceContext;
    this.begunPicture.value = makeFilePath(`${appDataPath}/${pictureOf(task.id)}`);
  }

  override repeatProcess(): void {
    this.picture.value = this.begunPicture.value;
    super.repeatProcess();
  }

  // ---- the queue

  protected override beforeStart(job: Job): Promise<void> {
    return this.list.add({ ...this.jobs.describe(job), totalTime: Math.round(job.pace.at(-1) ?? 0) });
  }

  /** The printer itself tells what becomes of its prints. */
  override async generateProcessingTask(): Promise<void> {}

  override async uploadGCode(...how: Parameters<DeviceExtension['uploadGCode']>): Promise<void> {
    const [, , { isImportGcode, onProgress }] = how;
    if (!isImportGcode && this.isInProcessing && this.connected) return this.enqueue(onProgress);
    const before = this.contexts.appContext.utils.taskManager.getTask(this.deviceInfo.snCode);
    return super.uploadGCode(...how).catch(async (error: unknown) => {
      // It may be listed already.
      if (this.currentTask !== before.id) await this.list.drop(this.currentTask);
      throw error;
    });
  }

  /** A printer that is at work gets the print all the same, and begins with it afterwards. */
  private async enqueue(onProgress?: (fraction: number) => void): Promise<void> {
    const { appContext } = this.contexts;
    const { taskManager } = appContext.utils;
    const { snCode } = this.deviceInfo;
    const running = taskManager.getTask(snCode);
    const job = this.createJob();
    const { id } = job.task;
    // The screens stay with the print that runs.
    taskManager.setTaskById(snCode, running as JobTask);
    const sending = new JobSending(this.contexts, this.connection, true);
    onProgress?.(0);
    try {
      await this.send(sending, async () => {
        await this.fill(job);
        await sending.send(job.task, onProgress);
        return job;
      });
    } catch (error) {
      await this.list.drop(id);
      if (error !== ERROR_MESSAGE.CANCEL || !this.connected) this.warn('device.process.gcode_upload_fail');
      throw error;
    }
    if (sending.isCalledOff) return;
    // Whoever follows the print that runs goes on doing so.
    if (appContext.processingStore?.currentState.stepName === PROCESSING_STEP_NAMES.PREVIEW) this.minimizePreview();
    appContext.showMessage({ contentI18nKey: 'ext.print.queued', type: 'success', instanceId: this.instanceId });
  }
  protected override async withdraw(job: string): Promise<void> {
    await this.steer('stop', job, () => this.connection.command('withdraw', quote(job)));
    await this.list.drop(job);
  }

  /** Every page with this printer passes an order of the list on; the first one has carried it out. */
  private async order(taskId: string, wanted: PROCESSING_EVENT, give: () => Promise<void>): Promise<void> {
    if (taskId !== this.deviceInfo.taskId) return;
    await give().catch((error: unknown) => {
      if (this.deviceInfo.currentStatus !== wanted) throw error;
    });
  }
  override pauseProcessing(taskId?: string): Promise<void> {
    const pause = () => super.pauseProcessing(taskId);
    return taskId ? this.order(taskId, PROCESSING_EVENT.PAUSE_PROCESS, pause) : pause();
  }
  startProcessing(taskId: string): Promise<void> {
    return this.order(taskId, PROCESSING_EVENT.START_PROCESS, () => this.continueProcess(taskId));
  }
  async cancelTjProcessing(taskId: string): Promise<void> {
    if (!this.connected) return this.warn('device.status.please_connect_device');
    await this.withdraw(taskId);
  }
  async callProcessing(taskId: string): Promise<void> {
    if (taskId === this.deviceInfo.taskId)
      await this.contexts.appContext.processingStore?.callProcessing(this.instanceId, taskId);
  }

  // ---- standby

  async toggoleSleepOrWake(mode: string): Promise<void> {
    if (this.isInProcessing) this.warn('ext.print.busy');
    else await this.connection.command('standby', mode === DTDeviceMode.P_SLEEP ? 'on' : 'off');
  }

  /** Pictures and lines are printed alike. */
  override getProcessingTypes(): ProcessingTypeDescriptor[] {
    return [printing];
  }

  override getProcessingSteps(): Values[] {
    const { PREVIEW, UPLOAD, PROCESSING } = PROCESSING_STEP_NAMES;
    const show = (name: string) => {
      const picture = name === PROCESSING ? this.begunPicture.value : this.picture.value;
      const props = { ext: this, picture, isNext: name === PREVIEW };
      return { name, placeholder: { content: { component: PrintPreview, props } } };
    };
    return [PREVIEW, UPLOAD, PROCESSING].map(show);
  }

  /** Shows what will be printed, all unless told; from there it is sent like any job. */
  async print({ ids, useAutoPosition }: { ids?: string[]; useAutoPosition?: boolean } = {}): Promise<void> {
    const { appContext } = this.contexts;
    const store = appContext.processingStore;
    await this.preparePrint(ids, useAutoPosition);
    // The project has another machine by now.
    if (!this.isActive) return;
    store?.updateStepName(PROCESSING_STEP_NAMES.PREVIEW);
    await this.processing.setProcessingVisible({ visible: true, enableDataSource: true });
  }

  override parseData({ isExportGcode }: Parameters<DeviceExtension['parseData']>[0]): Promise<void> {
    return this.preparePrint(undefined, false, isExportGcode ? EXPORT : PRINT);
  }

  private async preparePrint(ids?: string[], canMove = false, kind = PRINT): Promise<void> {
    const values: Values = { ...this.dataSource.currentDeviceModeData };
    const folder = this.taskManager.tempTask.gcodeRoot + kind;
    const { print, drawing } = await drawPrint(this.contexts, folder, values, { ids, canMove });
    this.prints[kind] = print;
    if (kind === EXPORT) return;
    this.picture.value = drawing.toDataURL('image/png');
    const { x: left, y: top, width, height } = print.place;
    this.dataParser = {
      processingModeData: values,
      processingParams: [{ processingType: APPAREL_PRINT }],
      isWalkBorder: false,
      boundingRect: { left, top, width, height },
    };
  }

  override readonly gcodeBuilder: DeviceExtension['gcodeBuilder'] = {
    processGcode: async ({ isExportGcode }): Promise<BuildResult> => {
      const { result, outputFile } = await buildPrint(this.contexts, this.prints[isExportGcode ? EXPORT : PRINT]);
      const { code, reason, msg, fileSize } = result;
      if (code !== 0) {
        if (reason) this.warn('ext.nothing_to_process');
        else if (isExportGcode) this.warn('device.job.not_built');
        return { code: -1, msg };
      }
      if (isExportGcode) return { code: 0, outputFile, fileSize, snapShotScale: 4 };
      const { gcodePath } = this.taskManager.tempTask;
      await this.contexts.deviceContext.fs.copyFile(outputFile, gcodePath);
      this.result = result;
      return { code: 0, outputFile: gcodePath, fileSize, snapShotScale: 4 };
    },
    walkBorderGcode: async () => {},
  };
}
