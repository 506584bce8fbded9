/*
 * Checks that a stop order reaches a simulated machine through MachinePort while writes to a
 * slowed drive are still pending, as the port first tries a synchronous write on the calling
 * thread.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { COMMAND } from '@/protocol/machine-commands';
import { SerialSide, SimulatedMachine } from '../../../../simulator/machine';
import { canMount, LyingDrive } from '../../../../tests/helpers/lying-drive';
import { MachinePort } from './machine-port';

// Node's thread pool has four threads by default, so eight writes leave none free. The order must
// arrive while isWritten is still false, or it may only have waited for the disk.
it.runIf(canMount)('brings an order to the machine at once though a slow disk has all threads', async () => {
  const machine = new SimulatedMachine({ speed: Infinity });
  const cable = await new SerialSide(machine).plug();
  const drive = await LyingDrive.plugIn();
  const port = new MachinePort(cable.path);
  await port.open();
  await drive.feel(2000);
  let isWritten = false;
  const writes = Promise.all(Array.from({ length: 8 }, (_, i) => writeFile(join(drive.folder, String(i)), 'text')));
  void writes.then(() => (isWritten = true));
  await new Promise(done => setTimeout(done, 50));
  port.write(`${COMMAND.stop}\n`);
  await vi.waitFor(() => expect(machine.commands).toContain(COMMAND.stop), 1500);
  expect(isWritten).toBe(false);
  await drive.feel('well');
  await writes;
  await port.close();
  await drive.pull();
  await cable.dispose();
  machine.dispose();
});
