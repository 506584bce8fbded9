/*
 * Runs a simulated machine without a speed limit in a process of its own: each message sets the
 * answer delay and is answered with the cable's path, and a disconnect disposes of both and exits.
 */
import { SerialSide, SimulatedMachine } from '../../simulator/machine';

const machine = new SimulatedMachine({ speed: Infinity });
const cable = await new SerialSide(machine).plug();
process.on('message', (delay: number) => {
  machine.faults.delay = delay;
  process.send!(cable.path);
});
process.on('disconnect', async () => {
  await cable.dispose();
  machine.dispose();
  process.exit();
});
