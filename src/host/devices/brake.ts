import type { OrderName } from '@/protocol/machine-orders';
import type { MachineReport } from '@/protocol/machine-report';
import { isHeld, isMoving, runOf, type Run } from './reported-runs';

/** So old may be what a machine says: it was on its way, or comes by a way that lags behind. */
export const LATE = 1000;

/** A press on Pause or Stop. It stands until the machine obeys, however long that is out of reach. */
export interface Brake {
  name: 'pause' | 'stop';
  job: string;
  /** What the job did then, unless it had just been told something else. */
  run?: Run;
  /**
   * It stands a moment longer: what has shown that may be older than the press, and whoever hits the machine's own button at
   * the same time means Pause as well, and not Continue.
   */
  obeyedAt?: number;
}

/** Said again until the machine obeys. Whatever lights the beam is said once. */
export const isBrake = (name: OrderName): name is Brake['name'] => name === 'pause' || name === 'stop';
export const isDue = ({ obeyedAt }: Brake): boolean => obeyedAt === undefined;

interface Heard {
  at: number;
  report: MachineReport;
  /** Its first word after it was away. */
  isBack: boolean;
  /** It was told to begin with something. */
  isLit: boolean;
}

/** The brake as it stands after the machine has said what it does, or nothing when it is over. */
export function followBrake(brake: Brake, { at, report, isBack, isLit }: Heard): Brake | undefined {
  const { name, job, run: before, obeyedAt } = brake;
  const run = runOf(report, job);
  if (!run || (name === 'pause' && !isMoving(run))) {
    const since = obeyedAt ?? at;
    const isOver = at - since > LATE || (isBack && !isLit);
    return isOver ? undefined : { ...brake, obeyedAt: since };
  }
  // Somebody there has begun it anew, or let it go on.
  const isAnew = before !== undefined && run.time < before.time;
  const goesOn = isHeld(before) && isMoving(run);
  const wasObeyed = !isDue(brake);
  const isOver = isBack ? isAnew || goesOn || wasObeyed : isAnew && wasObeyed;
  return isOver ? undefined : { ...brake, obeyedAt: undefined };
}
