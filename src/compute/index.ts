/**
 * The computation module. Its functions are called by name; each takes one record. One that is missing here doesn't
 * exist for its callers either.
 */
import { readFile } from 'node:fs/promises';
import { replaceFile } from '@/host/files/replace-file';
import { writeCurvedImage, writeCurvedPath } from './curved-elements';
import { dilateSvg } from './geometry/dilate-svg';
import { prepareMockup } from './mockup-pictures';
import { nestFile } from './nesting/nest-parts';
import { generateFraming, generatePlaneJob } from './plane-job';
import { writePrintJob } from './print-job';
import { findSheet } from './recognition/find-sheet';
import { findFreeRegions } from './recognition/free-regions';
import { readCodes } from './recognition/read-codes';

export {
  generateFraming as genFramingSync,
  generatePlaneJob as genGCodeSync,
  writeCurvedImage as GenCylSurfaceImageGCodeSync,
  writeCurvedPath as GenCylSurfacePathGCodeSync,
  writeCurvedImage as GenSurfaceImageGCodeSync,
  writeCurvedPath as GenSurfacePathGCodeSync,
  writePrintJob as inkJetMbdSync,
  prepareMockup as mockupGetMasterImgGrayImgLightImg,
  readCodes as QRDecodeSync,
  findSheet as Yolo11DetSync,
  findFreeRegions,
};

/** Moves the outlines of a drawing by the whole distance; 0 for success. */
export const DilatePathSync = async ({ srcFile, R, dstFile }: { srcFile: string; R: number; dstFile: string }) => {
  try {
    await replaceFile(dstFile, await dilateSvg(await readFile(srcFile, 'utf8'), R));
    return { code: 0 };
  } catch (error) {
    return { code: -1, msg: error instanceof Error ? error.message : String(error) };
  }
};

/** Changes of drawings, by the number of what is to be done. */
const GRAPH_MODES: Partial<Record<number, (source: string, target: string) => Promise<{ code: number }>>> = {
  5: nestFile,
};
export const FxModifGraphSync = (request: { src_file: string; dst_file: string; mode: number }) => {
  const change = GRAPH_MODES[request.mode];
  if (!change) throw new Error(`There is no change of drawings with the number ${request.mode}.`);
  return change(request.src_file, request.dst_file);
};
