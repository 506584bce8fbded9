import { createHash } from 'node:crypto';
import { lstatSync, mkdirSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { paths } from './paths';

/** A short path: sockets allow about a hundred characters. Only this user may enter its folder. */
const address = () => {
  const name = createHash('sha1').update(paths.userData).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\loomwork-${name}`;
  const { uid } = userInfo();
  const folder = process.env.XDG_RUNTIME_DIR || join(tmpdir(), `loomwork-${uid}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (lstatSync(folder).uid !== uid) throw new Error(`${folder} belongs to another user.`);
  return join(folder, `loomwork-${name}.sock`);
};

type Answer = 'taken' | 'ending' | 'nobody';

/** Whether a running instance took the arguments over. */
const handOver = (socketPath: string, message: SecondStart) =>
  new Promise<Answer>(resolve => {
    const socket = connect(socketPath, () => socket.end(JSON.stringify(message)));
    socket.on('data', answer => resolve(answer.toString() as Answer));
    socket.on('error', () => resolve('nobody'));
    socket.on('close', () => resolve('nobody'));
    socket.setTimeout(5000, () => socket.destroy());
  });

/** How long a start waits for the end of the instance before it. */
const PATIENCE = 20_000;

export interface SecondStart {
  argv: string[];
  workingFolder: string;
}

/**
 * Makes this process the only instance with its data, or hands its arguments to the one that runs.
 * False means that the other one has them. `secondStart` answers false once this instance is about to end.
 */
export const requestInstanceLock = async (
  message: SecondStart,
  secondStart: (message: SecondStart) => boolean,
): Promise<boolean> => {
  const socketPath = address();
  const server = createServer({ allowHalfOpen: true }, socket => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('data', chunk => (text += chunk));
    socket.on('error', () => {});
    socket.on('end', () => {
      socket.end(text && secondStart(JSON.parse(text) as SecondStart) ? 'taken' : 'ending');
    });
  });
  const listen = () =>
    new Promise<boolean>((resolve, reject) => {
      server.once('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
      );
      server.listen(socketPath, () => resolve(true));
    });
  for (const end = Date.now() + PATIENCE; Date.now() < end;) {
    if (await listen()) {
      server.unref();
      return true;
    }
    const answer = await handOver(socketPath, message);
    if (answer === 'taken') return false;
    // Nobody answers: its owner was killed.
    if (answer === 'nobody') rmSync(socketPath, { force: true });
    else await new Promise(done => setTimeout(done, 100));
  }
  throw new Error('Loomwork can’t tell whether it already runs.');
};
