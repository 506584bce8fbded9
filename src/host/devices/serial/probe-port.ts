import { listMachinePorts } from './port-list';
import { MachinePort } from './machine-port';

export interface SerialFinding {
  version?: string;
  name?: string;
  id: string;
  type: 'serial';
  /** Milliseconds that it took to answer. */
  time: number;
}

const LIMIT = 3000;
const QUESTIONS = { version: 'M99', name: 'M100' } as const;

/** Ports that are being asked now. */
const probes = new Map<string, MachinePort>();
/** Ports that somebody else has taken over. */
const released = new Set<string>();

/** Leaves a port to someone who wants to connect its machine: two readers would each get half of its answers. */
export const releasePort = async (path: string): Promise<void> => {
  released.add(path);
  await probes.get(path)?.close();
};

/** Asks who is behind a port that nobody uses. Without a version it fails. */
const probeSerialPort = async (path: string): Promise<SerialFinding> => {
  if (released.has(path)) throw new Error(`The port ${path} is in use.`);
  const start = performance.now();
  const port = new MachinePort(path);
  probes.set(path, port);
  const found: { version?: string; name?: string } = {};
  try {
    await port.open();
    const isComplete = (line: string | Uint8Array) => {
      for (const [field, command] of Object.entries(QUESTIONS)) {
        const rest = typeof line === 'string' && new RegExp(`${command}\\s*(.+)`).exec(line)?.[1]?.trim();
        if (rest) found[field as keyof typeof QUESTIONS] = rest;
      }
      return found.version !== undefined && found.name !== undefined;
    };
    const answer = port.subject.first(isComplete, LIMIT, `get device info timeout.\ncmd: ${Object.values(QUESTIONS)}`);
    port.write(`${Object.values(QUESTIONS).join('\n')}\n`);
    await answer.catch(error => {
      if (!found.version) throw error;
    });
  } finally {
    await port.close();
    probes.delete(path);
  }
  return { ...found, id: path, type: 'serial', time: Math.round(performance.now() - start) };
};

const RELEASE_TIME = 400;

/** All at once; ports that someone else uses are left alone. */
export const discoverSerialPorts = async (
  held: readonly string[],
  onFound: (found: SerialFinding) => void,
): Promise<SerialFinding[]> => {
  const paths = (await listMachinePorts()).filter(path => !held.includes(path));
  const findings = await Promise.allSettled(
    paths.map(async path => {
      // A search that this one has ended may still be letting go of the port.
      const found = await probeSerialPort(path).catch(async () => {
        await new Promise(settle => setTimeout(settle, RELEASE_TIME));
        return probeSerialPort(path);
      });
      onFound(found);
      return found;
    }),
  );
  return findings.flatMap(one => (one.status === 'fulfilled' ? [one.value] : []));
};
