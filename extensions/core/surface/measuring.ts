import { shallowReactive } from 'vue';
import type { SurfacePoint } from '@/protocol/job-manifest';
import type { MachineConnection } from '../connection';
import { gridOver, type Area, type MeasuredSurface } from './area';

/** How long after its time an answer may still come, in milliseconds. */
const LATEST = 3000;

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
