import type { JobResult } from '@/protocol/job-manifest';
import { BurntArea } from './burnt-area';
import { MoveClock, type Drive } from './move-clock';

/** Follows the moves of a job as they are written. */
export class JobMeasure {
  readonly area = new BurntArea();
  readonly clock: MoveClock;

  constructor(drive: Drive | undefined, job: { lines: number }) {
    this.clock = new MoveClock(drive ?? {}, job);
  }

  travel(x0: number, y0: number, x1: number, y1: number): void {
    this.clock.move(x1 - x0, y1 - y0);
  }

  burn(x0: number, y0: number, x1: number, y1: number, power: number, speed: number): void {
    if (power > 0) this.area.add(x0, y0, x1, y1);
    this.clock.move(x1 - x0, y1 - y0, speed);
  }

  get result(): Required<Pick<JobResult, 'duration' | 'pace'>> & Pick<JobResult, 'bounds'> {
    const { pace } = this.clock;
    return { bounds: this.area.bounds, duration: pace.at(-1)!, pace };
  }
}
