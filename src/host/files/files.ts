/**
 * A process that does for the host what may take long: it touches what lies where the user keeps it, since a drive there
 * may sleep or never answer, and works on pictures and archives. `files-process` is the host's end of it.
 */
import { setTimeout as delay } from 'node:timers/promises';
import { encode } from '@/protocol/shell-codec';
import { ChildProcess } from '../devices/processes/child-process';
import { cancelServiceRequest } from '../online/service-requests';
import { paths } from '../paths';
import { setDataFolder } from './data-paths';
import { cancelTransfer } from './transfers';
import type { OperationAnswer, OperationNews, OperationRequest } from './files-process';
import { operationsFor } from './operations';
import { removeUnfinished } from './replace-file';

/** A larger answer stays here until the page fetches it. */
const LARGE = 256 * 1024;
const LAST_MOMENT = 500;

setDataFolder(paths.data);

// A terminal and the system tell all processes to end. This one goes with the host, which may still need it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => {});

// Once the host has gone nobody hears what this one prints, and a failure to print would be printed, too.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

/** An orderly exit would wait for every thread that waits for a drive. */
const end = async () => {
  await Promise.race([removeUnfinished(), delay(LAST_MOMENT)]);
  process.kill(process.pid, 'SIGKILL');
};

/** Answers by their call, as the page wants them. */
const held = new Map<string, Uint8Array>();
const goneListeners = new Map<string, () => void>();

const run = async ({ call, name, args }: OperationRequest): Promise<OperationAnswer> => {
  const tell = (channel: string, ...told: unknown[]) => child.send({ call, channel, told } satisfies OperationNews);
  const onGone = (listener: () => void) => void goneListeners.set(call, listener);
  const operations = operationsFor({ viewId: '', viewName: '', send: tell, onGone });
  if (!Object.hasOwn(operations, name)) throw new Error(`The host has no operation "${name}".`);
  const operation = operations[name] as (...args: unknown[]) => unknown;
  const answer = await Promise.resolve(operation(...args)).finally(() => goneListeners.delete(call));
  const bytes = encode(['result', answer]);
  if (bytes.length <= LARGE) return { answer };
  held.set(call, bytes);
  return { heldSize: bytes.length };
};

interface Piece {
  call: string;
  start: number;
  end: number;
}

const child = new ChildProcess(
  {
    run,
    piece: ({ call, start, end }: Piece) => held.get(call)?.subarray(start, end),
    drop: ({ call }: Piece) => void held.delete(call),
    gone: ({ call }: Piece) => goneListeners.get(call)?.(),
    cancel: ({ ticket }: { ticket: string }) => {
      cancelTransfer(ticket);
      cancelServiceRequest(ticket);
    },
  },
  end,
);
