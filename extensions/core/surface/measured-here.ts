import type { MeasuredSurface } from './area';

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
