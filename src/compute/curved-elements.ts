import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { drawContour } from './gcode/draw-track';
import { GCODE_HEADER, GCodeWriter, machinePower, type Plotter } from './gcode/gcode-writer';
import { aroundCylinder, overSurface, type Place, type Projection } from './gcode/projection';
import { SurfacePlotter } from './gcode/surface-plotter';
import { TextOutput } from './gcode/text-output';
import { findEnclosures } from './geometry/enclosures';
import { orderContours } from './geometry/order-contours';
import { readSvg } from './geometry/read-svg';
import { SheetPlan } from './geometry/sheet-plan';
import type { CylinderDescription, JobBounds, JobParams, SurfaceDescription } from '@/protocol/job-manifest';
import { JobMeasure } from './measure/job-measure';
import type { Drive } from './measure/move-clock';
import { checkBounds } from './measure/refusal';
import { scanPitch } from './raster/picture-of-job';
import { engravePicture, type PictureJob } from './raster/engrave-picture';

/** Power in percent, speed in millimetres a minute, number of passes, highest position of the head. */
interface Common {
  S: number;
  F: number;
  N: number;
  MX_Z?: number;
  gcodePath: string;
  /** What tells the duration. */
  drive?: Drive;
  /** Where the element before it left the head. */
  start?: Place;
  /** What burns outside is refused. */
  area?: JobBounds;
}
interface PathElement extends Common {
  svgFilename: string;
}
interface ImageElement extends Common {
  imageFilename: string;
  rectX: number;
  rectY: number;
  rectW: number;
  rectH: number;
  linesPerCM: number;
  ExtMM: number;
  /** How it is scanned, beside what the other fields tell. */
  scan?: Partial<PictureJob>;
}
/** Text of a surface's description, or path of a body's. */
type Workpiece = { surfaceJson: string } | { cylJson: string; useSameArc?: boolean };

/** What a job tells of a workpiece that isn't flat, as the module takes it. */
export const readWorkpiece = async (
  folder: string,
  { surfacePath = '', cylJsonPath = '', useSameArc }: JobParams,
  isCylinder: boolean,
): Promise<Workpiece> =>
  isCylinder
    ? { cylJson: join(folder, cylJsonPath), useSameArc }
    : { surfaceJson: await readFile(join(folder, surfacePath), 'utf8') };

export const projectionOf = async (workpiece: Workpiece, highest = 0): Promise<Projection> => {
  if ('surfaceJson' in workpiece)
    return overSurface(JSON.parse(workpiece.surfaceJson) as SurfaceDescription, highest || undefined);
  const body = JSON.parse(await readFile(workpiece.cylJson, 'utf8')) as CylinderDescription;
  return aroundCylinder(body, highest || undefined, workpiece.useSameArc);
};

/** One element's G-code; the files of a job are joined, so none of them ends it. */
const writeElement = async (
  { gcodePath, F, drive, start, area, MX_Z, ...workpiece }: Common & Workpiece,
  /** Tells viewers how to draw it. */
  block: { isVector: boolean; scanPitch: number | null },
  draw: (plotter: Plotter) => void | Promise<void>,
) => {
  const projection = await projectionOf(workpiece, MX_Z);
  const output = new TextOutput(gcodePath);
  const measure = new JobMeasure(drive, output);
  // What is far too large would fill the disk before the whole job is refused.
  output.onPiece = () => {
    const { bounds } = measure.area;
    if (bounds) checkBounds(bounds, area, 'cylJson' in workpiece);
  };
  try {
    const writer = new GCodeWriter(output, projection.axes);
    writer.settings('gc', { ...GCODE_HEADER, ...projection.settings });
    writer.settings('blockConfig', block);
    const plotter = new SurfacePlotter(writer, projection, F, measure, start);
    await draw(plotter);
    const end = plotter.finish();
    writer.switchOff();
    return { code: 0, ...measure.result, end };
  } finally {
    output.close();
  }
};

const passes = (count: number) => Math.max(1, Math.round(count || 1));

export const writeCurvedPath = async (element: PathElement & Workpiece) => {
  const contours = readSvg(await readFile(element.svgFilename, 'utf8')).flatMap(shape => shape.contours);
  const enclosures = findEnclosures(
    await SheetPlan.of(contours),
    contours.map((contour, line) => ({ ...contour, line })),
  );
  return writeElement(element, { isVector: true, scanPitch: null }, async plotter => {
    for (const contour of orderContours(contours, { enclosures })) {
      drawContour(plotter, contour, { power: machinePower(element.S), passes: passes(element.N) });
    }
  });
};

export const writeCurvedImage = (element: ImageElement & Workpiece) =>
  writeElement(element, { isVector: false, scanPitch: scanPitch(element.linesPerCM / 10) }, async plotter => {
    for (let pass = 0; pass < passes(element.N); pass++) {
      await engravePicture(plotter, {
        file: element.imageFilename,
        x: element.rectX,
        y: element.rectY,
        width: element.rectW,
        height: element.rectH,
        linesPerMillimetre: element.linesPerCM / 10,
        overscan: element.ExtMM || 0,
        power: element.S,
        ...element.scan,
      });
    }
  });
