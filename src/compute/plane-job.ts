import { copyFile, readFile, rename, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { JobManifest, JobResult } from '@/protocol/job-manifest';
import { projectionOf, readWorkpiece } from './curved-elements';
import { framingWay, writeFraming } from './framing';
import { TextOutput } from './gcode/text-output';
import type { JobMeasure } from './measure/job-measure';
import { checkBounds, failure } from './measure/refusal';
import { withPicturesOfAreas } from './raster/pictures-of-areas';
import { JobWriter } from './write-job';

export interface PlaneJobRequest {
  inputDir: string;
  outputFile: string;
  manifestName?: string;
  /** A second file with every pass drawn once, for the preview. */
  preview_path?: string;
}

const readManifest = async ({ inputDir, manifestName }: PlaneJobRequest): Promise<JobManifest> =>
  JSON.parse(await readFile(join(inputDir, manifestName || 'manifest.json'), 'utf8')) as JobManifest;

interface WriteOptions {
  /** Where the drawings and pictures of the job lie. */
  folder: string;
  /** Without a file the job is only measured. */
  path?: string;
  /** Each pass is drawn once. */
  isOnce?: boolean;
}

const writeJob = async (manifest: JobManifest, { folder, path, isOnce = false }: WriteOptions): Promise<JobMeasure> => {
  const output = new TextOutput(path);
  try {
    const job = new JobWriter(output, folder, manifest, isOnce);
    const check = (bounds = job.measure.area.bounds) =>
      checkBounds(bounds, manifest.params?.area, !!manifest.params?.cylJsonPath);
    // What is far too large would fill the disk before it is refused.
    output.onPiece = () => job.measure.area.bounds && check();
    await job.write();
    check();
    return job.measure;
  } finally {
    output.close();
  }
};

/**
 * Half a job must not reach a machine, not even when this process is killed: files get their names at the end. `begin`
 * tells where to write one until then.
 */
const writeWhole = async (
  write: (begin: (file: string) => Promise<string>) => Promise<JobResult>,
): Promise<JobResult> => {
  const files: string[] = [];
  const partOf = (file: string) => `${file}.part`;
  const begin = async (file: string) => {
    files.push(file);
    await rm(file, { force: true });
    return partOf(file);
  };
  try {
    const result = await write(begin);
    for (const file of files) await rename(partOf(file), file);
    return result;
  } catch (error) {
    const left = files.flatMap(file => [file, partOf(file)]);
    await Promise.all(left.map(file => rm(file, { force: true }).catch(() => {})));
    return failure(error);
  }
};

/** Turns a job folder into G-code for a flat bed. */
export const generatePlaneJob = (request: PlaneJobRequest): Promise<JobResult> =>
  writeWhole(async begin => {
    const { inputDir, outputFile, preview_path } = request;
    const part = await begin(outputFile);
    const previewPart = preview_path && (await begin(resolve(inputDir, preview_path)));
    const manifest = await readManifest(request);
    const measure = await writeJob(manifest, { folder: inputDir, path: part });
    if (previewPart) {
      const isRepeated = manifest.elements.some(({ repeat = 1 }) => repeat > 1);
      if (isRepeated) await writeJob(manifest, { folder: inputDir, path: previewPart, isOnce: true });
      else await copyFile(part, previewPart);
    }
    const { params = {} } = manifest;
    const way = framingWay(params.framing, measure.area);
    const file = params.framing?.filename;
    if (file) writeFraming(await begin(resolve(inputDir, file)), way, params);
    return { code: 0, gcode: outputFile, msg: 'success', ...measure.result, framing: way };
  });

/** Writes only the way round a job, over the workpiece that it lies on. */
export const generateFraming = (request: PlaneJobRequest): Promise<JobResult> =>
  writeWhole(async begin => {
    const { inputDir, outputFile } = request;
    const part = await begin(outputFile);
    const manifest = await readManifest(request);
    const { params = {} } = manifest;
    const isCylinder = !!params.cylJsonPath;
    const workpiece = isCylinder || params.surfacePath ? await readWorkpiece(inputDir, params, isCylinder) : undefined;
    const measure = (elements = manifest.elements) =>
      writeJob({ ...manifest, elements }, { folder: inputDir, isOnce: true });
    const { area } = await (workpiece ? withPicturesOfAreas(inputDir, manifest, measure) : measure());
    const way = framingWay(params.framing, area);
    writeFraming(part, way, params, workpiece && (await projectionOf(workpiece, params.z_max)));
    return { code: 0, gcode: outputFile, msg: 'success', bounds: area.bounds, framing: way };
  });
