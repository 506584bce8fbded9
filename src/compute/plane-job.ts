import { readFile, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { drawContours } from './gcode/draw-contours';
import { GCODE_HEADER, GCodeWriter, machinePower } from './gcode/gcode-writer';
import { ScanLinePlotter } from './gcode/scan-lines';
import { TextOutput } from './gcode/text-output';
import { fillShapes } from './geometry/fill-shapes';
import type { SvgShape } from './geometry/read-svg';
import { readSvg } from './geometry/read-svg';
import { DEFAULT_DPI, type JobElement, type JobManifest } from './job-manifest';
import { engravePicture } from './raster/engrave-picture';

export interface PlaneJobRequest {
  inputDir: string;
  outputFile: string;
  manifestName?: string;
  /** A second file with every pass drawn once, for the preview. */
  preview_path?: string;
}

export interface JobResult {
  code: number;
  gcode: string;
  msg: string;
}

/** Outlines with the same settings are cut as one drawing, so that inner ones come first. */
const groupOutlines = (elements: JobElement[]): JobElement[][] => {
  const settings = ({ type, power, speed, repeat, blockConfig }: JobElement) =>
    JSON.stringify([type, power, speed, repeat ?? 1, blockConfig ?? null]);
  const groups: JobElement[][] = [];
  for (const element of elements) {
    const group = groups.at(-1);
    const joins = group && element.type === 'Vector' && !element.head && settings(group[0]!) === settings(element);
    if (joins) group.push(element);
    else groups.push([element]);
  }
  return groups;
};

const writeJob = async (path: string, folder: string, manifest: JobManifest, isPreview: boolean): Promise<void> => {
  const { params = {}, elements, head, tail } = manifest;
  const { x: offsetX, y: offsetY } = params.offset ?? { x: 0, y: 0 };
  const output = new TextOutput(path);
  const writer = new GCodeWriter(output);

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
    const sorted = [...elements].sort((a, b) => a.layer_id - b.layer_id);
    let lastBlock = '';
    for (const group of groupOutlines(sorted)) {
      const element = group[0]!;
      const { power, speed, overDist: overscan = 0, dpi = [] } = element;
      const repeat = isPreview ? 1 : Math.max(1, Math.round(element.repeat ?? 1));
      const linesPerMillimetre = (dpi[0] || DEFAULT_DPI) / 25.4;
      const block = { isVector: element.type === 'Vector', ...element.blockConfig };
      if (JSON.stringify(block) !== lastBlock) writer.settings('blockConfig', block);
      lastBlock = JSON.stringify(block);
      writer.insert(element.head);
      writer.setSpeed(speed);

      if (element.type === 'Vector') {
        const shapes = (await Promise.all(group.map(readShapes))).flat();
        drawContours(
          writer,
          shapes.flatMap(shape => shape.contours),
          machinePower(power),
          repeat,
        );
        continue;
      }
      const shapes = element.type === 'Fill' ? await readShapes(element) : undefined;
      for (let pass = 0; pass < repeat; pass++) {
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
  const removeOld = () => Promise.all(files.map(file => rm(file, { force: true })));
  try {
    await removeOld();
    const text = await readFile(join(inputDir, manifestName || 'manifest.json'), 'utf8');
    const manifest = JSON.parse(text) as JobManifest;
    for (const [index, file] of files.entries()) await writeJob(file, inputDir, manifest, index > 0);
    return { code: 0, gcode: outputFile, msg: 'success' };
  } catch (error) {
    // Half a job must not reach a machine.
    await removeOld().catch(() => {});
    return { code: -1, gcode: '', msg: error instanceof Error ? error.message : String(error) };
  }
};
