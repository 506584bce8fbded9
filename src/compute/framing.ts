/*
 * Writes a small G-code file of its own that leads the head round a job. framingWay picks the
 * path, the hull of what is burnt or its bounding rectangle, and writeFraming follows it through a
 * plain writer or, given a projection, through a SurfacePlotter on top of that writer.
 */
import type { FramingSettings, JobBounds, JobParams } from '@/protocol/job-manifest';
import { FRAMING_MODE } from '@/protocol/processing';
import { GCODE_HEADER, GCodeWriter, machinePower, type Plotter } from './gcode/gcode-writer';
import type { Projection } from './gcode/projection';
import { SurfacePlotter } from './gcode/surface-plotter';
import { TextOutput } from './gcode/text-output';
import type { BurntArea } from './measure/burnt-area';

const DEFAULT_SPEED = 6000;

export const framingWay = ({ mode }: FramingSettings = {}, area: BurntArea): [number, number][] => {
  if (mode === FRAMING_MODE.OUTLINE) return area.hull;
  const { x, y, width, height } = area.bounds as JobBounds;
  return [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ];
};

/** Leads the head round the job; over a workpiece that isn't flat it keeps the job's distance. */
export const writeFraming = (
  file: string,
  way: [number, number][],
  params: JobParams = {},
  projection?: Projection,
): void => {
  const { framing = {} } = params;
  // A speed of 0 falls through to the next choice as well, since the writer refuses it.
  const speed = framing.speed || params.travelSpeed || DEFAULT_SPEED;
  const output = new TextOutput(file);
  try {
    const writer = new GCodeWriter(output, projection?.axes);
    writer.settings('gc', { ...GCODE_HEADER, ...params.gc, ...projection?.settings });
    if (!projection) writer.setHeight(params.height);
    writer.setSpeed(speed);
    const surface = projection && new SurfacePlotter(writer, projection, speed);
    const plotter: Plotter = surface ?? writer;
    plotter.travel(...way[0]);
    for (let round = 0; round < Math.max(1, framing.repeat ?? 1); round++) {
      // Ending at way[0] closes the round and puts the head where the next one begins. Without a
      // power it goes at 0, beam off.
      for (const place of [...way.slice(1), way[0]]) plotter.burn(...place, machinePower(framing.power ?? 0));
    }
    surface?.finish();
    writer.end();
  } finally {
    output.close();
  }
};
