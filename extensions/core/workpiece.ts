import type { ParsedJob, Values } from '@/project/device-extension';
import type { JobManifest } from '@/protocol/job-manifest';
import { PROCESSING_MODE } from '@/protocol/processing';
import { JobRefused } from './job-folder';
import { isWithin, type MeasuredSurface } from './surface/area';
import { digestOf, isMeasuredLast } from './surface/measured-here';

/** Diameters are kept in tenths of a millimetre, also those that come from a perimeter. */
const PERIMETER_ROUNDING = 0.2;

/** A workpiece that isn't flat, as a job has to know it. */
export interface Workpiece {
  /** Lies beside the drawings. */
  file: { name: string; content: Values };
  params: JobManifest['params'];
  /** Its heights were measured: beyond them nobody knows where it is. */
  surface?: MeasuredSurface;
  isLargeEnoughFor(drawing: ParsedJob['boundingRect']): boolean;
}

const roundPiece = (diameter: number): Workpiece => ({
  file: { name: 'cylinder.json', content: { diameter } },
  params: { cylJsonPath: 'cylinder.json' },
  // The end of a drawing that is longer than the way round burns over its beginning.
  isLargeEnoughFor: ({ height }) => height <= Math.PI * diameter + PERIMETER_ROUNDING,
});

const measuredPiece = (surface: MeasuredSurface): Workpiece => ({
  file: { name: 'surface.json', content: surface },
  // Run-ups, too, end where nobody knows any more how high it is.
  params: { surfacePath: 'surface.json', area: surface.area },
  surface,
  isLargeEnoughFor: drawing => isWithin(drawing, surface.area),
});

/** As the canvas's settings describe it; nothing for flat ones. */
export function workpieceOf({ mode, diameter, curve }: Values): Workpiece | undefined {
  if (mode === PROCESSING_MODE.CURVE_PROCESS) {
    if (!curve) throw new JobRefused('v2_2.measure_surface_revolution');
    return measuredPiece(curve as MeasuredSurface);
  }
  if (mode !== PROCESSING_MODE.LASER_CYLINDER) return undefined;
  if (!(diameter > 0)) throw new JobRefused('ext.no_diameter');
  return roundPiece(diameter as number);
}

/** Names a measured workpiece. Refuses when another one may lie in the machine by now. */
export async function identify({ surface }: Workpiece, snCode: string): Promise<JobManifest['params']> {
  if (!surface) return {};
  const measured = await digestOf(surface);
  if (!isMeasuredLast(measured, snCode)) throw new JobRefused('v2_2.measure_surface_revolution');
  return { measured };
}
