import { shallowReactive } from 'vue';
import { Attempts } from '@/protocol/attempts';
import type { SurfacePoint } from '@/protocol/job-manifest';
import type { MachineConnection } from '../connection';
import { gridOver, type Area, type MeasuredSurface } from './area';

/** How long after its time an answer may still come, in milliseconds. */
const LATEST = 3000;

/** Asks the machine for the height of the workpiece, point by point. */
export class SurfaceMeasuring {
  readonly state = shallowReactive({ isOpen: false, isBusy: false, progress: 0 });
  private readonly runs = new Attempts();
  /** Settles when no answer can come any more. None names its place: a late one would pass for the next one's. */
  private answered: Promise<unknown> = Promise.resolve();

  constructor(private readonly machine: () => MachineConnection) {}

  /** Nothing when it was stopped on the way. */
  async measure(area: Area, distance: number): Promise<MeasuredSurface | undefined> {
    const isWanted = this.runs.begin();
    const places = gridOver(area, distance);
    const points: SurfacePoint[] = [];
    Object.assign(this.state, { isBusy: true, progress: 0 });
    try {
      await this.answered;
      for (const [x, y] of places) {
        if (!isWanted()) return undefined;
        const question = this.machine().ask('measure', `${x} ${y}`);
        this.answered = question.catch(() => new Promise(done => setTimeout(done, LATEST)));
        const answer = await question;
        if (!isWanted()) return undefined;
        const z = answer === '' ? NaN : Number(answer);
        if (!Number.isFinite(z)) throw new Error(`The machine can’t measure at ${x}, ${y}: ${answer}`);
        points.push({ x, y, z });
        this.state.progress = points.length / places.length;
      }
      return { points, area };
    } finally {
      if (isWanted()) this.state.isBusy = false;
    }
  }

  stop(): void {
    this.runs.leave();
    this.state.isBusy = false;
  }
}
