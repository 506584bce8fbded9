/*
 * Starts the simulated services for a test and puts a client on `window` through which page code
 * reaches them. The caller must call `close` to stop the simulator and remove its folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { sendServiceRequest } from '@/host/online/service-requests';
import type { ServiceRequest } from '@/protocol/services';
import { startServices } from '../../../../simulator/services';

export type Services = Awaited<ReturnType<typeof startServices>>;

/** The stand-in for the services, with the page's way to it. Each request passes `through`. */
export async function openServices(through: <Answer>(answer: Promise<Answer>) => Promise<Answer> = answer => answer) {
  // Each call gets a folder of its own, so tests don't share stored state.
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-messages-'));
  const services = await startServices(folder);
  Object.assign(window, {
    $rpcClient: {
      sendSync: () => services.simulator.settings,
      // The channel name is ignored: each call is treated as a service request. A test can delay
      // or fail it in `through`.
      invoke: (_: string, request: ServiceRequest) => through(sendServiceRequest(request)),
    },
  });
  return {
    ...services,
    // Stands after the spread so that it replaces a `close` of the same name.
    async close() {
      // The simulator stops before the folder it was given is deleted.
      await services.simulator.close();
      rmSync(folder, { recursive: true });
    },
  };
}
