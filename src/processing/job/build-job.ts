import { gtmGenerateGCode, trackEstimatedTime } from '@/platform/analytics/device-events';
import { startInactiveSpanSentry } from '@/platform/analytics/error-reports';
import { logger } from '@/platform/logger';
import { diskFull } from '@/project/document/why-not-saved';
import type { BuildResult, DeviceExtension } from '@/project/device-extension';
import { machine } from '../machine';
import { DataSourceManage } from '../parameters/data-source-manage';
import type { JobSteps } from './job-record';

/** Of the last built job, for the report of its upload. */
export const lastBuild = { gcodeSize: 0 };

const UNKNOWN = 'device.job.not_built';
/** An extension rejects with the key of a text, a computation answers a sentence. */
const reasonOf = (error: unknown): string => {
  const { key, message, msg } = (error ?? {}) as { key?: string; message?: string; msg?: string };
  return key ?? msg ?? message ?? (typeof error === 'string' ? error : '');
};

async function tryTo(what: string, run: () => unknown): Promise<void> {
  try {
    await run();
  } catch (error) {
    logger.error(`=> ${what}`, error);
  }
}

interface Job {
  code: string | -1;
}

/** Has the extension turn the project into a job, and measures that. */
async function build(ext: DeviceExtension, options: { isExportGcode: boolean }) {
  const span = startInactiveSpanSentry({ name: 'calculateGcode', attributes: options });
  const began = performance.now();
  try {
    const result = (await ext.gcodeBuilder.processGcode(options)) as
      (BuildResult & { gcode?: string; fileSize?: number; msg?: string }) | undefined;
    if (!result) throw new Error('The extension has built nothing.');
    span.setAttributes?.(result);
    return { ...result, timeUse: (performance.now() - began) / 1000 };
  } finally {
    span.end();
  }
}

function report({ code, msg, fileSize = -1, timeUse }: Awaited<ReturnType<typeof build>>, taskId?: string): void {
  lastBuild.gcodeSize = fileSize;
  gtmGenerateGCode({ timeUse, gcodeSize: fileSize, taskId });
  if (code === -1) logger.error('=> calculateGcode', msg);
}

/** The number of the build that counts. */
let latest = 0;

/** The screens were left: what their build still brings isn't the next job, and must not free its Start. */
export function abandonBuild(): void {
  latest++;
}

/** The job that the screens show, with its picture and its framing. Gives nothing when that isn't wanted any more. */
export async function buildJob({ recordOf, update }: JobSteps): Promise<Job | undefined> {
  const { ext } = machine;
  if (!ext || !DataSourceManage.dataSource) return undefined;
  const own = ++latest;
  const isWanted = () => own === latest;
  update({ totalTime: -1, buildFailure: '', isCalculatedGCode: false });
  try {
    const result = await build(ext, { isExportGcode: false });
    if (!isWanted()) return undefined;
    report(result, recordOf()?.taskId);
    if (result.code === -1) {
      update({ buildFailure: result.msg || UNKNOWN });
      return { code: -1 };
    }
    // From here on there is a job: what is only seen of it holds nobody up.
    await tryTo('process preview shot', () => ext.getProcessPreviewShot({ scale: result.snapShotScale }));
    if (!isWanted()) return undefined;
    await tryTo('framing of the job', () => ext.gcodeBuilder.walkBorderGcode());
    if (!isWanted()) return undefined;
    const code = result.gcode || result.outputFile;
    update({ isCalculatedGCode: true });
    await ext.afterCalculateGcode({ code });
    return { code };
  } catch (error) {
    logger.error('=> calculateGcode', error);
    if (isWanted()) update({ buildFailure: diskFull(error) ?? (reasonOf(error) || UNKNOWN) });
    throw error;
  }
}

/** A job for a file, which takes no part in what the screens show or wait for. */
export async function exportJob({ recordOf }: Pick<JobSteps, 'recordOf'>): Promise<Job | undefined> {
  const { ext } = machine;
  if (!ext || !DataSourceManage.dataSource) return undefined;
  const result = await build(ext, { isExportGcode: true });
  report(result, recordOf()?.taskId);
  if (result.code === -1) return { code: -1 };
  await tryTo('process preview shot', () => ext.getProcessPreviewShot({ scale: result.snapShotScale }));
  const code = result.gcode || result.outputFile;
  // The preview would take it for its own job.
  if (!ext.reactiveData.processing.visible) await ext.afterCalculateGcode({ code });
  return { code };
}

/** Asks for the duration of the job that was built. */
export async function estimateJob(updateTotalTime: (seconds: number, isCalculating?: boolean) => void): Promise<void> {
  const { ext } = machine;
  if (!ext) return;
  updateTotalTime(-1, true);
  let seconds = -1;
  try {
    seconds = await ext.estimatedTime();
  } catch (error) {
    logger.error('=> estimated time', error);
  }
  updateTotalTime(seconds);
  if (seconds >= 0) trackEstimatedTime(seconds);
}
