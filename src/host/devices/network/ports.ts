import { connect } from 'node:net';

/** Whether something answers on a TCP port. */
export const answersOnPort = (host: string, port: number, timeout: number, signal?: AbortSignal): Promise<boolean> =>
  new Promise(resolve => {
    const socket = connect({ host, port });
    const end = (doesAnswer: boolean) => {
      signal?.removeEventListener('abort', abort);
      socket.destroy();
      resolve(doesAnswer);
    };
    const abort = () => end(false);
    if (signal?.aborted) return end(false);
    signal?.addEventListener('abort', abort);
    socket.setTimeout(timeout, abort);
    socket.once('connect', () => end(true)).on('error', abort);
  });

/** All other addresses of the networks that this computer is in, the last first. */
export const buildSweepList = (localAddresses: readonly string[], left: readonly string[] = []): string[] => {
  const all = localAddresses.flatMap(own => {
    const network = own.slice(0, own.lastIndexOf('.'));
    return Array.from({ length: 255 }, (_, index) => `${network}.${index + 1}`).filter(
      one => one !== own && !left.includes(one),
    );
  });
  return [...new Set(all)].reverse();
};
