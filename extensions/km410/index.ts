import { markRaw, ref, shallowRef } from 'vue';
import type { BuildResult, DeviceExtension, ProcessingTypeDescriptor, Values } from '@/project/device-extension';
import { DTDeviceMode, PROCESSING_EVENT, PROCESSING_MODE, PROCESSING_STEP_NAMES } from '@/protocol/processing';
import type { MachineStatus } from '@/protocol/machine-commands';
import type { Job } from '../core/jobs';
import DeviceSetting from '../core/ui/device-setting.vue';
import { buildPrint, drawPrint, type FilmPrint } from './film-print';
import { printer, printing } from './model';
import PrintPreview from './print-preview.vue';
import PrintSettings from './print-settings.vue';
import { QueueingPrinter } from './queueing-printer';

/** Below the folder of the view's temporary job: the next print, and apart from that what is exported. */
const [PRINT, EXPORT] = ['originalData/', 'exportData/'];
/** Below the data folder. */
const pictureOf = (job: string) => `task/${job}/print.png`;

/** What is printed, and the screens that show it. */
export class Ext extends QueueingPrinter {
  override readonly ui: DeviceExtension['ui'] = markRaw({ DeviceSetting, ProcessingModeForm: PrintSettings });
  /** Address of the picture that would be printed next. */
  readonly picture = shallowRef('');
  /** Address of the picture of the print that the job's screens follow. */
  readonly begunPicture = shallowRef('');
  readonly isAsleep = ref(false);
  activeView = true;
  /** What was prepared, by its folder. */
  private readonly prints: Record<string, FilmPrint> = {};

  constructor(...contexts: ConstructorParameters<typeof QueueingPrinter>) {
    super(...contexts);
    this.reactiveData.walkBorder.enable = false;
    this.deviceInfo = { isTjDevice: true };
  }

  /** What lies beside the film isn't printed. */
  protected override get sheet() {
    const values: Values = this.dataSource?.currentDeviceModeData ?? {};
    const { frameWidth: width, frameHeight: height } = {
      ...printer.deviceValues[PROCESSING_MODE.LASER_PLANE],
      ...values,
    };
    return { width, height };
  }

  override onViewActive(): void {
    this.activeView = true;
  }
  override onViewInActive(): void {
    this.activeView = false;
  }

  override follow(told: MachineStatus): void {
    super.follow(told);
    const status = told.status === PROCESSING_EVENT.SLEEP ? DTDeviceMode.P_SLEEP : DTDeviceMode.P_IDLE;
    this.isAsleep.value = status === DTDeviceMode.P_SLEEP;
    if (this.deviceInfo.status !== status) this.deviceInfo = { status };
  }

  async toggoleSleepOrWake(mode: string): Promise<void> {
    if (this.isInProcessing) this.warn('ext.print.busy');
    else await this.connection.command('standby', mode === DTDeviceMode.P_SLEEP ? 'on' : 'off');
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
    await this.preparePrint(PRINT, { ids, canMove: useAutoPosition });
    // The project has another machine by now.
    if (!this.isActive) return;
    store?.updateStepName(PROCESSING_STEP_NAMES.PREVIEW);
    await this.processing.setProcessingVisible({ visible: true, enableDataSource: true });
  }

  override parseData({ isExportGcode }: Parameters<DeviceExtension['parseData']>[0]): Promise<void> {
    return this.preparePrint(isExportGcode ? EXPORT : PRINT);
  }

  private async preparePrint(
    kind: string,
    { ids, canMove = false }: { ids?: string[]; canMove?: boolean } = {},
  ): Promise<void> {
    const values: Values = { ...this.dataSource.currentDeviceModeData };
    const folder = this.taskManager.tempTask.gcodeRoot + kind;
    const { print, drawing } = await drawPrint(this.contexts, folder, values, { ids, canMove });
    this.prints[kind] = print;
    if (kind === EXPORT) return;
    this.picture.value = drawing.toDataURL('image/png');
    const { x: left, y: top, width, height } = print.place;
    this.dataParser = {
      processingModeData: values,
      processingParams: [{ processingType: printing.value }],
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
      this.builder.result = result;
      return { code: 0, outputFile: gcodePath, fileSize, snapShotScale: 4 };
    },
    walkBorderGcode: async () => {},
  };
}
