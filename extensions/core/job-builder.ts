import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { BuildResult, DeviceExtension } from '@/project/device-extension';
import type { JobManifest, JobRefusal, JobResult } from '@/protocol/job-manifest';
import { PROCESSING_MODE } from '@/protocol/processing';
import { JobRefused, writeJobFolder, type JobSource } from './job-folder';
import type { Job } from './jobs';
import type { MachineExtension } from './machine-extension';
import type { JobRow } from './row-jobs';
import { identify, workpieceOf, type Workpiece } from './workpiece';

/**
 * Below the folder of the view's temporary job: what it is made of, and apart from that what is exported, or framed before
 * there is a job, since one may be prepared meanwhile.
 */
const JOB_FOLDER = 'originalData/';
const FRAMING_FOLDER = 'framingData/';
const EXPORT_FOLDER = 'exportData/';
const EXPORTED = 'export.txt';
/** In pixels, of the picture that job lists show at half its size. Lines of a larger one would fade away there. */
const PREVIEW_SIDE = 112;
const CURVED: Record<string, string> = {
  [PROCESSING_MODE.CURVE_PROCESS]: 'genCurveGcodeSync',
  [PROCESSING_MODE.LASER_CYLINDER]: 'genCylCurveGcodeSync',
};

const REFUSALS: Record<JobRefusal, string> = {
  outsideArea: 'v2_2.objects_outside_processing',
  nothingBurns: 'ext.nothing_to_process',
};

/** For the list of jobs. */
async function takePreview(canvas: QCanvas): Promise<string | undefined> {
  const { width, height } = canvas.getDisplaysBounds(canvas.getInteractiveElements({ excludeHidden: true }));
  const shot = await canvas.getDisplayLayerShot({ scaleNum: PREVIEW_SIDE / Math.max(width, height, 1) });
  return shot?.canvas?.toDataURL('image/png');
}

/** Values change in place. */
const copyOf = <Stored>(values: Stored): Stored => JSON.parse(JSON.stringify(values)) as Stored;

/** What a job is made of, as it was when somebody asked for it. */
interface Taken {
  folder: string;
  /** Settles when the folder is free. */
  turn: Promise<unknown>;
  mode: string;
  source: JobSource;
  workpiece?: Workpiece;
  manifest: Omit<JobManifest, 'elements'>;
}

/** Makes jobs of what is drawn. */
export class JobBuilder {
  /** What was computed last. */
  result?: JobResult;
  /** What is to be made once more, whatever its machine begins meanwhile. */
  private repeated?: Job;
  /** The job that was prepared last. */
  private prepared?: { canvas: QCanvas; mode: string; preview?: string; row?: JobRow };
  /** What was prepared for an export. */
  private exported?: { mode: string };

  /** The folder of what the head goes round. */
  private framed = JOB_FOLDER;

  constructor(private readonly machine: MachineExtension) {}

  private get contexts() {
    return this.machine.contexts;
  }
  private get task() {
    return this.machine.taskManager.tempTask;
  }

  /** From now on the machine's current job is the next one again. */
  repeat(): void {
    this.repeated = this.machine.jobs.current;
  }
  /** What is framed, exported and sent next: what was built last, unless something is made once more. */
  get next(): Job {
    const built = { task: this.task, pace: this.result?.pace ?? [], row: this.prepared?.row };
    return (this.machine.againProcess && this.repeated) || built;
  }
  /** The description of what the head goes round: the last job, when that is to be made once more. */
  get framedManifest(): string {
    const { task } = this.next;
    if (task.id) return task.manifest;
    return `${this.contexts.deviceContext.appDataPath}/${task.gcodeRoot}${this.framed}manifest.json`;
  }

  /**
   * A refusal names the text that tells why. Whoever asks again meanwhile, perhaps on another canvas, means that one: the
   * last job counts for all who wait.
   */
  async parseData({ isWalkBorder, isExportGcode }: Parameters<DeviceExtension['parseData']>[0]): Promise<void> {
    const folder = isExportGcode ? EXPORT_FOLDER : isWalkBorder ? FRAMING_FOLDER : JOB_FOLDER;
    const { preparing } = this.task;
    preparing[folder] = this.prepare(folder, Promise.allSettled([preparing[folder]]));
    let last;
    do {
      last = preparing[folder];
      await last.catch(() => {});
    } while (last !== preparing[folder]);
    return last;
  }

  private async prepare(folder: string, turn: Promise<unknown>): Promise<void> {
    const taken = this.take(folder, turn);
    const { mode, source } = taken;
    let piece: { row?: JobRow; preview?: string } = {};
    if (mode === PROCESSING_MODE.BATCH_PROCESS_VARIABLES) piece = await this.writeNextRow(taken);
    else await this.write(taken);
    if (folder === EXPORT_FOLDER) this.exported = { mode };
    if (folder === JOB_FOLDER) this.prepared = { canvas: source.canvas, mode, ...piece };
  }

  /**
   * Canvas and settings, before anything waits: while the job is written, somebody may change them, or go to another
   * canvas.
   */
  private take(folder: string, turn: Promise<unknown>): Taken {
    const { machine } = this;
    const settings = machine.dataSource.getDeviceFormValues();
    const { mode } = settings;
    const source = this.takeSource(folder, mode);
    const workpiece = workpieceOf(settings);
    const manifest = machine.manifest();
    // Only a machine that also works on other things moves its head up and down.
    const movesHead = machine.processingModes.some(({ value }) => value in CURVED);
    const params = { ...manifest.params, ...(workpiece ? workpiece.params : movesHead && { height: 0 }) };
    return { folder, turn, mode, source, workpiece, manifest: { ...manifest, params } };
  }

  /** All that was taken, unless there is a canvas for a single piece. */
  private async write(taken: Taken, piece?: Pick<JobSource, 'canvas' | 'ids'>): Promise<void> {
    const { folder, turn, source, workpiece, manifest } = taken;
    const { machine } = this;
    const { kvq, fileHelper } = this.contexts.deviceContext;
    await turn;
    // A job that was left may still be built of what is written anew here.
    if (folder === JOB_FOLDER) await kvq.killSomeWorker([this.task.gcode]);
    const identity = workpiece && (await identify(workpiece, machine.deviceInfo.snCode));
    const description = { ...manifest, params: { ...manifest.params, ...identity } };
    const job = await writeJobFolder({ ...source, ...piece }, description, folder === FRAMING_FOLDER);
    if (workpiece) {
      const { file, surface } = workpiece;
      const isTooSmall = !workpiece.isLargeEnoughFor(job.boundingRect);
      if (isTooSmall && surface) throw new JobRefused(REFUSALS.outsideArea);
      if (isTooSmall && folder !== FRAMING_FOLDER) machine.warn(REFUSALS.outsideArea);
      await fileHelper.exactWriteFile(source.folder + file.name, JSON.stringify(file.content));
    }
    if (folder === EXPORT_FOLDER) return;
    machine.dataParser = job;
    this.framed = folder;
  }

  /** The piece lies on a canvas of its own, which is gone when the list of jobs asks for its picture. */
  private async writeNextRow(taken: Taken): Promise<{ row: JobRow; preview?: string }> {
    const { rowJobs, dataSource } = this.machine;
    const next = rowJobs.takeNext();
    if (!next)
      throw new JobRefused(
        rowJobs.state.rows.length ? 'device.km610.device_working_please' : 'v2_2.data_associate_data',
      );
    const row = rowJobs.describe(next, dataSource.canvasId);
    let preview: string | undefined;
    await this.contexts.appContext.batchTemplateService.withRow!(next, async (canvas, ids) => {
      await this.write(taken, { canvas, ids });
      if (taken.folder === JOB_FOLDER) preview = await takePreview(canvas).catch(() => undefined);
    });
    return { row, preview };
  }

  private takeSource(folder: string, mode: string): JobSource {
    const { machine, contexts } = this;
    const { dataSource } = machine;
    const { canvasId } = dataSource;
    const { canvas, layerOrder } = contexts.appContext.editorStore;
    return {
      contexts,
      canvas: canvas!,
      records: copyOf(Object.fromEntries(dataSource.currentDeviceData.displays)),
      recordFor: element => dataSource.setDefaultDisplayData(canvasId, element),
      processingModeData: copyOf(dataSource.currentDeviceModeData),
      layerOrder: [...(layerOrder ?? [])],
      folder: this.task.gcodeRoot + folder,
      types: machine.getProcessingTypes({ mode }),
      leadInsOf: (elements, own) => machine.leadInsOf(elements, own),
      headOf: values => machine.headOf(values),
    };
  }

  private async compute(folder: string, outputFile: string, funcName?: string): Promise<JobResult> {
    const { kvq } = this.contexts.deviceContext;
    kvq.activeGcodeGenerate();
    const inputDir = this.task.gcodeRoot + folder;
    return (await kvq.genGCode({ inputDir, outputFile, ...(funcName && { funcName }) })) as JobResult;
  }

  readonly steps: DeviceExtension['gcodeBuilder'] = {
    processGcode: async ({ isExportGcode }): Promise<BuildResult> => {
      const { task, exported } = this;
      this.exported = undefined;
      const isApart = isExportGcode && exported !== undefined;
      const outputFile = isApart ? task.gcodeRoot + EXPORTED : task.gcode;
      const { mode = '' } = (isApart ? exported : this.prepared) ?? {};
      if (!isApart) this.framed = JOB_FOLDER;
      const result = await this.compute(isApart ? EXPORT_FOLDER : JOB_FOLDER, outputFile, CURVED[mode]);
      if (!isApart) this.result = result;
      if (result.code !== 0) {
        const reason = result.reason && REFUSALS[result.reason];
        // The preview says it in the place of the drawing.
        if (isExportGcode) this.machine.warn(reason ?? 'device.job.not_built');
        return { code: -1, msg: reason ?? result.msg };
      }
      const { appDataPath } = this.contexts.deviceContext;
      const path = `${appDataPath}/${outputFile}`;
      return { code: 0, outputFile: path, fileSize: result.fileSize ?? 0, snapShotScale: 4 };
    },
    // The card may have been changed since the job was built.
    genProcessParams: async () => {
      const { fileHelper, appDataPath } = this.contexts.deviceContext;
      this.framed = JOB_FOLDER;
      const path = `${this.task.gcodeRoot}${JOB_FOLDER}manifest.json`;
      const job = (await fileHelper.read2JSON(`${appDataPath}/${path}`)) as unknown as JobManifest;
      const params = { ...job.params, framing: { ...job.params?.framing, ...this.machine.framingSettings } };
      await fileHelper.exactWriteFile(path, JSON.stringify({ ...job, params }));
    },
    walkBorderGcode: async () => {
      const { code, msg, reason } = await this.compute(this.framed, this.task.border, 'genFramingSync');
      if (code !== 0) throw reason ? new JobRefused(REFUSALS[reason]) : new Error(msg);
    },
  };

  async takePreviewShot(): Promise<void> {
    const { canvas = this.contexts.appContext.editorStore.canvas!, preview } = this.prepared ?? {};
    const url = preview ?? (await takePreview(canvas));
    if (url) await this.contexts.deviceContext.fileHelper.writeData(this.task.preview, url);
  }

  async export(path: string): Promise<void> {
    const { fileHelper } = this.contexts.deviceContext;
    const name = this.contexts.appContext.projectName.replace(/\.[^.]*$/, '') || 'job';
    const save = { defaultPath: `${name}.gc`, filters: [{ name: 'G-code', extensions: ['gc'] }] };
    await fileHelper.saveLargeFile(path, `${name}.gc`, true, { save, saveAs: true });
  }
}
