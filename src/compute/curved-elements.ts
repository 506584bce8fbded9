import { readFile } from 'node:fs/promises';
import { drawContour } from './gcode/draw-track';
import { GCODE_HEADER, GCodeWriter, machinePower, type Plotter } from './gcode/gcode-writer';
import { aroundCylinder, overSurface, SurfacePlotter, type Projection } from './gcode/surface-plotter';
import { TextOutput } from './gcode/text-output';
import { orderContours } from './geometry/order-contours';
import { readSvg } from './geometry/read-svg';
import type { CylinderDescription, SurfaceDescription } from '@/protocol/job-manifest';
import { JobMeasure } from './measure/job-measure';
import type { Drive } from './measure/move-clock';
import { engravePicture } from './raster/engrave-picture';

/** Power in percent, speed in millimetres a minute, number of passes, highest position of the head. */
interface Common {
  S: number;
  F: number;
  N: number;
  MX_Z?: number;
  gcodePath: string;
  /** What tells the duration. */
  drive?: Drive;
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
}
interface OnSurface {
  surfaceJson: string;
}
interface OnCylinder {
  /** Path of the description. */
  cylJson: string;
  useSameArc?: boolean;
}

const surfaceOf = ({ surfaceJson, MX_Z }: OnSurface & Common) =>
  overSurface(JSON.parse(surfaceJson) as SurfaceDescription, MX_Z || undefined);

const cylinderOf = async ({ cylJson, useSameArc, MX_Z }: OnCylinder & Common) =>
  aroundCylinder(JSON.parse(await readFile(cylJson, 'utf8')) as CylinderDescription, MX_Z || undefined, useSameArc);

/** One element's G-code; the files of a job are joined, so none of them ends it. */
const writeElement = async (
  { gcodePath, F, drive }: Common,
  projection: Projection,
  draw: (plotter: Plotter) => void | Promise<void>,
) => {
  const output = new TextOutput(gcodePath);
  const measure = new JobMeasure(drive);
  try {
    const writer = new GCodeWriter(output, projection.axes);
    writer.settings('gc', { ...GCODE_HEADER, ...projection.settings });
    writer.setSpeed(F);
    const plotter = new SurfacePlotter(writer, projection, measure, F);
    await draw(plotter);
    plotter.finish();
    writer.switchOff();
  } finally {
    output.close();
  }
  return { code: 0, ...measure.result };
};

const passes = (count: number) => Math.max(1, Math.round(count || 1));

const writePath = async (element: PathElement, projection: Projection) => {
  const contours = readSvg(await readFile(element.svgFilename, 'utf8')).flatMap(shape => shape.contours);
  return writeElement(element, projection, async plotter => {
    for (const contour of await orderContours(contours)) {
      drawContour(plotter, contour, { power: machinePower(element.S), passes: passes(element.N) });
    }
  });
};

const writeImage = (element: ImageElement, projection: Projection) =>
  writeElement(element, projection, async plotter => {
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
      });
    }
  });

export const writeSurfacePath = async (element: PathElement & OnSurface) => writePath(element, surfaceOf(element));
export const writeSurfaceImage = async (element: ImageElement & OnSurface) => writeImage(element, surfaceOf(element));
export const writeCylinderPath = async (element: PathElement & OnCylinder) =>
  writePath(element, await cylinderOf(element));
export const writeCylinderImage = async (element: ImageElement & OnCylinder) =>
  writeImage(element, await cylinderOf(element));
