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

  constructor(private readonly machine: () => MachineConnection) {}

  /** Nothing when it was stopped on the way. */
  async measure(area: Area, distance: number): Promise<MeasuredSurface | undefined> {
    const isWanted = this.runs.begin();
    const places = gridOver(area, distance);
    const points: SurfacePoint[] = [];
    Object.assign(this.state, { isBusy: true, progress: 0 });
    try {
      for (const [x, y] of places) {
        const answer = await this.ask(x, y, isWanted);
        if (answer === undefined || !isWanted()) return undefined;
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

  /**
   * Every project that has this machine hears the answer, which doesn't name its place: none asks before that, or while a
   * late one may still come. Nothing when it isn't wanted any more by then.
   */
  private ask(x: number, y: number, isWanted: () => boolean): Promise<string | undefined> {
    const machine = this.machine();
    return new Promise((resolve, reject) => {
      const askInTurn = async () => {
        if (!isWanted()) return resolve(undefined);
        const question = machine.ask('measure', `${x} ${y}`);
        question.then(resolve, reject);
        await question.catch(() => new Promise(done => setTimeout(done, LATEST)));
      };
      navigator.locks.request(`measuring ${machine.handle.connectIdentity}`, askInTurn).catch(reject);
    });
  }

  stop(): void {
    this.runs.leave();
    this.state.isBusy = false;
  }
}
