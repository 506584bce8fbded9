import { shallowReactive } from 'vue';
import type { SurfacePoint } from '@/protocol/job-manifest';
import type { MachineConnection } from '../connection';

export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** What a canvas keeps of the workpiece on the bed. */
export interface MeasuredSurface {
  /** A full grid, its edges included. */
  points: SurfacePoint[];
  area: Area;
}

/** Around the drawing, so that it can still be moved a little. */
const MARGIN = 5;
const HUNDREDTHS = 100;
/** How long after its time an answer may still come, in milliseconds. */
const LATEST = 3000;
const round = (value: number) => Math.round(value * HUNDREDTHS) / HUNDREDTHS;

export const areaAround = (drawing: Area, bed: { width: number; height: number }): Area => {
  const [x, y] = [drawing.x, drawing.y].map(start => round(Math.max(0, start - MARGIN))) as [number, number];
  const right = Math.min(bed.width, drawing.x + drawing.width + MARGIN);
  const bottom = Math.min(bed.height, drawing.y + drawing.height + MARGIN);
  return { x, y, width: round(right - x), height: round(bottom - y) };
};

/** What was aligned with the edge of the bed may lie beyond it by less than a number can tell. */
const ROUNDING = 0.01;

export const isWithin = (drawing: { left: number; top: number; width: number; height: number }, area: Area): boolean =>
  drawing.left >= area.x - ROUNDING &&
  drawing.top >= area.y - ROUNDING &&
  drawing.left + drawing.width <= area.x + area.width + ROUNDING &&
  drawing.top + drawing.height <= area.y + area.height + ROUNDING;

/** Where to measure, in the order in which the head comes by. */
export function gridOver({ x, y, width, height }: Area, distance: number): [x: number, y: number][] {
  const places = (start: number, length: number) => {
    const count = Math.max(1, Math.ceil(length / distance));
    return Array.from({ length: count + 1 }, (_, index) => round(start + (length * index) / count));
  };
  const columns = places(x, width);
  return places(y, height).flatMap((row, index) =>
    (index % 2 ? columns.toReversed() : columns).map((column): [number, number] => [column, row]),
  );
}

const MEASURED_HERE = 'measuredSurfaces';

interface Measured {
  digest: string;
  /** What the machine has made last (empty when it knows of nothing), and what it was told to begin since. */
  jobs: string[];
}

/** Tells a workpiece from all others. */
export async function digestOf({ points, area }: MeasuredSurface): Promise<string> {
  const text = JSON.stringify([points.map(({ x, y, z }) => [x, y, z]), area.x, area.y, area.width, area.height]);
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  return [...new Uint8Array(digest)].map(byte => byte.toString(16).padStart(2, '0')).join('');
}

/** By the machine's serial number: what was measured there last. */
const measuredHere = (): Record<string, Measured> => {
  const known = JSON.parse(localStorage.getItem(MEASURED_HERE) ?? '{}') as Record<string, Measured>;
  // Earlier versions didn't know what the machine has made, or on which one it was measured.
  return Object.fromEntries(Object.entries(known).filter(([, { jobs }]) => Array.isArray(jobs)));
};
const keepMeasured = (known: Record<string, Measured>) => localStorage.setItem(MEASURED_HERE, JSON.stringify(known));

/** `job`: what the machine has made last. */
export async function noteMeasured(surface: MeasuredSurface, snCode: string, job: string): Promise<void> {
  const digest = await digestOf(surface);
  keepMeasured({ ...measuredHere(), [snCode]: { digest, jobs: [job] } });
}

/** The workpiece has made room for another one. */
export function forgetMeasured(snCode: string): void {
  const { [snCode]: measured, ...others } = measuredHere();
  if (measured) keepMeasured(others);
}

/** This job is made of the workpiece that was measured. */
export function noteJobOnMeasured(snCode: string, job: string): void {
  const known = measuredHere();
  const { [snCode]: measured } = known;
  if (measured) keepMeasured({ ...known, [snCode]: { ...measured, jobs: [...new Set([...measured.jobs, job])] } });
}

/** What the machine says that it has made last: another computer's job has another workpiece. */
export function followJob(snCode: string, job: string): void {
  const known = measuredHere();
  const { [snCode]: measured } = known;
  if (!measured) return;
  if (!measured.jobs.includes(job)) forgetMeasured(snCode);
  else if (measured.jobs.indexOf(job) > 0) keepMeasured({ ...known, [snCode]: { ...measured, jobs: [job] } });
}

/**
 * Whether it may still lie there. Heights that a project brings from elsewhere or from another machine, or that undo or
 * another canvas brings back after something else was measured, say nothing of what lies there now, and the head would
 * run into it. A machine that isn't known yet gets no job.
 */
export function isMeasuredLast(digest: string, snCode: string): boolean {
  const measured = measuredHere();
  const counting = snCode ? [measured[snCode]] : Object.values(measured);
  return counting.some(known => known?.digest === digest);
}

/** Asks the machine for the height of the workpiece, point by point. */
export class SurfaceMeasuring {
  readonly state = shallowReactive({ isOpen: false, isBusy: false, progress: 0 });
  private run = 0;
  /** Settles when no answer can come any more. None names its place: a late one would pass for the next one's. */
  private answered: Promise<unknown> = Promise.resolve();

  constructor(private readonly machine: () => MachineConnection) {}

  /** Nothing when it was stopped on the way. */
  async measure(area: Area, distance: number): Promise<MeasuredSurface | undefined> {
    const run = ++this.run;
    const places = gridOver(area, distance);
    const points: SurfacePoint[] = [];
    Object.assign(this.state, { isBusy: true, progress: 0 });
    try {
      await this.answered;
      for (const [x, y] of places) {
        if (run !== this.run) return undefined;
        const question = this.machine().ask('measure', `${x} ${y}`);
        this.answered = question.catch(() => new Promise(done => setTimeout(done, LATEST)));
        const answer = await question;
        if (run !== this.run) return undefined;
        const z = answer === '' ? NaN : Number(answer);
        if (!Number.isFinite(z)) throw new Error(`The machine can’t measure at ${x}, ${y}: ${answer}`);
        points.push({ x, y, z });
        this.state.progress = points.length / places.length;
      }
      return { points, area };
    } finally {
      if (run === this.run) this.state.isBusy = false;
    }
  }

  stop(): void {
    this.run++;
    this.state.isBusy = false;
  }
}
