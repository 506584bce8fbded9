import { build } from '../../scripts/build.mjs';
import { openTestHelpers } from '../../scripts/test-helpers.mjs';

/** Starts the application with a simulated machine at a cable, and calls back with someone who has connected it. */
export async function withMachine(use) {
  await build();
  const helpers = await openTestHelpers();
  const { Maker } = await helpers.load('/tests/helpers/maker.ts');
  const { SerialSide, SimulatedMachine } = await helpers.load('/simulator/machine/index.ts');
  const machine = new SimulatedMachine({ name: 'Workshop' });
  const cable = new SerialSide(machine);
  let maker;
  try {
    maker = await Maker.start({ cable });
    await maker.connect('Workshop');
    await use(maker);
  } finally {
    await maker?.app.close();
    await cable.dispose();
    machine.dispose();
    await helpers.close();
  }
}
