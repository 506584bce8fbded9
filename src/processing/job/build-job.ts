import { gtmGenerateGCode, trackEstimatedTime } from '@/platform/analytics/device-events';
import { startInactiveSpanSentry } from '@/platform/analytics/error-reports';
import { logger } from '@/platform/logger';
import { diskFull } from '@/project/document/why-not-saved';
import type { BuildResult } from '@/project/device-extension';
import { machine } from '../machine';
import { DataSourceManage } from '../parameters/data-source-manage';
import type { JobRecord } from './job-record';
import type { JobSteps } from './processing-store';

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

/** The number of the build that counts. */
let latest = 0;

/** The screens were left: what their build still brings isn't the next job, and must not free its Start. */
export function abandonBuild(): void {
  latest++;
}

/**
 * Has the extension turn the project into a job: its G-code, a picture, and the way that framing takes. Gives nothing
 * when that isn't wanted any more. An export takes no part in what the job's screens show or wait for.
 */
export async function buildJob(
  { recordOf, update }: JobSteps,
  { isExportGcode = false }: { isExportGcode?: boolean } = {},
): Promise<{ code: string | -1 } | undefined> {
  const { ext } = machine;
  if (!ext || !DataSourceManage.dataSource) return undefined;
  const span = startInactiveSpanSentry({ name: 'calculateGcode', attributes: { isExportGcode } });
  const began = performance.now();
  const own = isExportGcode ? latest : ++latest;
  const isWanted = () => isExportGcode || own === latest;
  const tell = (changes: Partial<JobRecord>) => !isExportGcode && update(changes);
  tell({ totalTime: -1, buildFailure: '', isCalculatedGCode: false });
  try {
    const result = (await ext.gcodeBuilder.processGcode({ isExportGcode })) as
      (BuildResult & { gcode?: string; fileSize?: number; msg?: string }) | undefined;
    if (!isWanted()) return undefined;
    if (!result) throw new Error('The extension has built nothing.');
    span.setAttributes?.(result);
    lastBuild.gcodeSize = result.fileSize ?? -1;
    const timeUse = (performance.now() - began) / 1000;
    gtmGenerateGCode({ timeUse, gcodeSize: lastBuild.gcodeSize, taskId: recordOf()?.taskId });
    if (result.code === -1) {
      logger.error('=> calculateGcode', result.msg);
      tell({ buildFailure: result.msg || UNKNOWN });
      return { code: -1 };
    }
    // From here on there is a job: what is only seen of it holds nobody up.
    await tryTo('process preview shot', () => ext.getProcessPreviewShot({ scale: result.snapShotScale }));
    if (!isWanted()) return undefined;
    if (!isExportGcode) await tryTo('framing of the job', () => ext.gcodeBuilder.walkBorderGcode());
    if (!isWanted()) return undefined;
    const code = result.gcode || result.outputFile;
    tell({ isCalculatedGCode: true });
    // The preview would take it for its own job.
    if (!isExportGcode || !ext.reactiveData.processing.visible) await ext.afterCalculateGcode({ code });
    return { code };
  } catch (error) {
    logger.error('=> calculateGcode', error);
    if (isWanted()) tell({ buildFailure: diskFull(error) ?? (reasonOf(error) || UNKNOWN) });
    throw error;
  } finally {
    span.end();
  }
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
