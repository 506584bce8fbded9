import type { Shell } from '../shell/shell';

const INTERVAL = 10_000;
/** Processes that last as long as the window, by the browser's names for them. */
const lasting = ['GPU', 'network.mojom.NetworkService'];

/** The browser replaces such a process without a word, so its list is looked through now and then. */
export const watchForLostProcesses = ({ shell }: { shell: Pick<Shell, 'processes'> }): (() => void) => {
  const known = new Map<string, number>();
  const look = async () => {
    const processes = await shell.processes().catch(() => []);
    for (const { type, pid } of processes.filter(process => lasting.includes(process.type))) {
      const last = known.get(type);
      if (last !== undefined && last !== pid) console.warn('=> app:child-process-gone', { type, pid: last });
      known.set(type, pid);
    }
  };
  const timer = setInterval(look, INTERVAL).unref();
  return () => clearInterval(timer);
};
