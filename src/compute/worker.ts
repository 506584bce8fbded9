/** Child process of the host that runs one computation at a time, so that a crash or a hang stays here. */
import { pathToFileURL } from 'node:url';
import { createMethods, type ComputationModule } from './worker-methods';

interface WorkerRequest {
  id: string;
  method: string;
  payload: never;
}

const send = (message: unknown) => process.send?.(message);
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

for (const type of ['uncaughtException', 'unhandledRejection'] as const) {
  process.on(type, error => {
    process.send?.({ error: messageOf(error), type }, () => process.exit(1));
  });
}
process.on('disconnect', () => process.exit());

// The host names the module's file, since it can be replaced.
const [file] = process.argv.slice(2);
const methods = import(pathToFileURL(file).href).then((kvq: ComputationModule) => createMethods({ ...kvq }));

process.on('message', async ({ id, method, payload }: WorkerRequest) => {
  try {
    const known = await methods;
    if (!Object.hasOwn(known, method)) return send({ id, error: 'method not found' });
    send({ id, result: await known[method as keyof typeof known](payload) });
  } catch (error) {
    send({ id, error: messageOf(error) });
  }
});
