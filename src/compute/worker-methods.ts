import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { generateCurvedJob } from './curved-job';
import { sliceImage, type SliceRequest } from './raster/slice-image';

/** Functions by name; each takes one record and may answer later. */
export type ComputationModule = Record<string, unknown>;

interface GCodeRequest {
  inputDir: string;
  outputFile: string;
  manifestName?: string;
  funcName?: string;
  toolType?: number;
  preview_path?: string;
}

const sizeOf = async (file: unknown) => (typeof file === 'string' && file ? (await stat(file)).size : 0);

/** What the worker does on request, by the method's name. */
export const createMethods = (kvq: ComputationModule) => {
  const call = async (name: string, record: unknown): Promise<unknown> => {
    const run = Object.hasOwn(kvq, name) ? kvq[name] : undefined;
    if (typeof run !== 'function') throw new Error(`'${name}' is not in kvq.`);
    return run(record);
  };

  const genGCode = async (request: GCodeRequest) => {
    const {
      inputDir,
      outputFile,
      manifestName = '',
      preview_path = '',
      funcName = 'genGCodeSync',
      toolType = 1,
    } = request;
    const isCylinder = funcName === 'genCylCurveGcodeSync';
    const record = { inputDir, outputFile, outputDir: outputFile, manifestName, toolType, preview_path };
    const result = (
      isCylinder || funcName === 'genCurveGcodeSync'
        ? await generateCurvedJob(call, record, isCylinder)
        : await call(funcName, record)
    ) as { code?: number; gcode?: string; outputFile?: string; outputDir?: string };
    if (result.code) return result;
    return { ...result, fileSize: await sizeOf(result.gcode || result.outputFile || result.outputDir) };
  };

  const kerf = async ({ data, dstDir }: { data: { id: string; kerfDistance: number }[]; dstDir: string }) => {
    let code = 0;
    for (const { id, kerfDistance } of data) {
      const file = join(dstDir, `${id}.svg`);
      const result = (await call('DilatePathSync', { srcFile: file, R: kerfDistance, dstFile: file })) as {
        code: number;
      };
      code ||= result.code;
    }
    return { code };
  };

  const modifyGraph = ({ srcPath, dstPath, mode }: { srcPath: string; dstPath?: string; mode: number }) =>
    call('FxModifGraphSync', { src_file: srcPath, dst_file: dstPath, mode });

  return {
    genGCode,
    kerf,
    kvqHandle: ({ action, payload }: { action: string; payload: unknown }) => call(action, payload),
    sliceImage: (request: SliceRequest) => sliceImage(request),
    execFxAlgorithmAction: modifyGraph,
    FxModifGraph: modifyGraph,
    execMockupImgProcessing: (payload: unknown) => call('mockupGetMasterImgGrayImgLightImg', payload),
  };
};
