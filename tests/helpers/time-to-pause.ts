import type { SimulatedMachine } from '../../simulator/machine';
import { waitFor } from '../app';
import type { Maker } from './maker';

/** Presses Pause, and then Continue. Gives the milliseconds from the press until the machine had stopped. */
export const timeToPause = async (maker: Maker, machine: SimulatedMachine): Promise<number> => {
  await maker.project.evaluate(() => {
    const note = ({ timeStamp }: Event) => Object.assign(globalThis, { pressed: performance.timeOrigin + timeStamp });
    addEventListener('click', note, { once: true, capture: true });
  });
  let stopped = 0;
  const look = setInterval(() => (stopped ||= machine.work.isAt('PAUSE_PROCESS') ? Date.now() : 0), 2);
  try {
    await maker.press('Pause');
    await waitFor(() => stopped, 'the pause', 20_000);
  } finally {
    clearInterval(look);
  }
  const pressed = await maker.project.evaluate(() => (globalThis as unknown as { pressed: number }).pressed);
  await maker.pressAtRest('Continue');
  await waitFor(() => machine.work.isAt('START_PROCESS'), 'the job', 20_000);
  return Math.round(stopped - pressed);
};
