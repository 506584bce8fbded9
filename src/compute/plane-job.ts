import { readFile, rename, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { drawContour } from './gcode/draw-contour';
import { GCODE_HEADER, GCodeWriter, machinePower } from './gcode/gcode-writer';
import { ScanLinePlotter } from './gcode/scan-lines';
import { TextOutput } from './gcode/text-output';
import { fillShapes } from './geometry/fill-shapes';
import { orderContours } from './geometry/order-contours';
import type { SvgShape } from './geometry/read-svg';
import { readSvg } from './geometry/read-svg';
import { DEFAULT_DPI, type JobElement, type JobManifest, type JobResult } from '@/protocol/job-manifest';
import { engravePicture } from './raster/engrave-picture';

export interface PlaneJobRequest {
  inputDir: string;
  outputFile: string;
  manifestName?: string;
  /** A second file with every pass drawn once, for the preview. */
  preview_path?: string;
}

const isVector = ({ type }: JobElement) => type === 'Vector';

/** By layers. Within one, cutting comes last, since a part that is cut free moves. */
const inOrder = (elements: JobElement[]): JobElement[] =>
  [...elements].sort((a, b) => a.layer_id - b.layer_id || Number(isVector(a)) - Number(isVector(b)));

/** The outlines of a layer are cut as one drawing, so that inner ones come first. */
const groupOutlines = (elements: JobElement[]): JobElement[][] => {
  const drawing = ({ layer_id, blockConfig }: JobElement) => JSON.stringify([layer_id, blockConfig]);
  const groups: JobElement[][] = [];
  for (const element of elements) {
    const first = groups.at(-1)?.[0];
    const joins = first && isVector(first) && isVector(element) && !element.head && drawing(first) === drawing(element);
    if (joins) groups.at(-1)!.push(element);
    else groups.push([element]);
  }
  return groups;
};

const writeJob = async (path: string, folder: string, manifest: JobManifest, isPreview: boolean): Promise<void> => {
  const { params = {}, elements, head, tail } = manifest;
  const { x: offsetX, y: offsetY } = params.offset ?? { x: 0, y: 0 };
  const output = new TextOutput(path);
  const writer = new GCodeWriter(output);

  const passesOf = ({ repeat }: JobElement) => (isPreview ? 1 : Math.max(1, Math.round(repeat ?? 1)));
  const readShapes = async ({ filename }: JobElement): Promise<SvgShape[]> => {
    const shapes = readSvg(await readFile(join(folder, filename), 'utf8'));
    for (const { points } of shapes.flatMap(shape => shape.contours)) {
      for (let at = 0; at < points.length; at += 2) {
        points[at]! += offsetX;
        points[at + 1]! += offsetY;
      }
    }
    return shapes;
  };

  try {
    writer.settings('gc', { ...GCODE_HEADER, ...params.gc });
    writer.insert(head);
    let block: Record<string, unknown> = {};
    for (const group of groupOutlines(inOrder(elements))) {
      const element = group[0]!;
      const { power, speed, overDist: overscan = 0, dpi = [] } = element;
      const last = block;
      block = { isVector: isVector(element), ...element.blockConfig };
      // Readers keep what they aren't told anew.
      const dropped = Object.keys(last).filter(key => !(key in block));
      const settings = { ...block, ...Object.fromEntries(dropped.map(key => [key, null])) };
      if (JSON.stringify(settings) !== JSON.stringify(last)) writer.settings('blockConfig', settings);
      writer.insert(element.head);

      if (isVector(element)) {
        const readOutlines = async (part: JobElement) =>
          (await readShapes(part)).flatMap(shape => shape.contours.map(contour => ({ ...contour, part })));
        const outlines = (await Promise.all(group.map(readOutlines))).flat();
        const { x, y } = writer.position;
        for (const { part, ...contour } of orderContours(outlines, x, y)) {
          writer.setSpeed(part.speed);
          drawContour(writer, contour, machinePower(part.power), passesOf(part));
        }
        continue;
      }
      writer.setSpeed(speed);
      const linesPerMillimetre = (dpi[0] || DEFAULT_DPI) / 25.4;
      const shapes = element.type === 'Fill' ? await readShapes(element) : undefined;
      for (let pass = 0; pass < passesOf(element); pass++) {
        if (shapes) {
          const scan = new ScanLinePlotter(writer, overscan);
          for (const line of fillShapes(shapes, linesPerMillimetre, machinePower(power))) scan.draw(line);
        } else {
          await engravePicture(writer, {
            file: join(folder, element.filename),
            x: (element.x ?? 0) + offsetX,
            y: (element.y ?? 0) + offsetY,
            width: element.cWidth ?? 0,
            height: element.cHeight ?? 0,
            linesPerMillimetre,
            overscan,
            power,
          });
        }
      }
    }
    writer.insert(tail);
    writer.end();
  } finally {
    output.close();
  }
};

/** Turns a job folder into G-code for a flat bed. */
export const generatePlaneJob = async (request: PlaneJobRequest): Promise<JobResult> => {
  const { inputDir, outputFile, manifestName, preview_path: preview } = request;
  const files = preview ? [outputFile, resolve(inputDir, preview)] : [outputFile];
  // Half a job must not reach a machine, not even when this process is killed.
  const partOf = (file: string) => `${file}.part`;
  const removeOld = () =>
    Promise.all(files.flatMap(file => [file, partOf(file)]).map(file => rm(file, { force: true })));
  try {
    await removeOld();
    const text = await readFile(join(inputDir, manifestName || 'manifest.json'), 'utf8');
    const manifest = JSON.parse(text) as JobManifest;
    for (const [index, file] of files.entries()) await writeJob(partOf(file), inputDir, manifest, index > 0);
    for (const file of files) await rename(partOf(file), file);
    return { code: 0, gcode: outputFile, msg: 'success' };
  } catch (error) {
    await removeOld().catch(() => {});
    return { code: -1, gcode: '', msg: error instanceof Error ? error.message : String(error) };
  }
};
