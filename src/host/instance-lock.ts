import { createHash } from 'node:crypto';
import { lstatSync, mkdirSync, rmSync, statSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { paths } from './paths';

/** A short path: sockets allow about a hundred characters. Only this user may enter its folder. */
export const instanceAddress = (): string => {
  const name = `loomwork-${createHash('sha1').update(paths.userData).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const { uid } = userInfo();
  const runtime = process.env.XDG_RUNTIME_DIR;
  // After a change of user the variable may still name the other one's folder.
  if (runtime && statSync(runtime, { throwIfNoEntry: false })?.uid === uid) return join(runtime, `${name}.sock`);
  const folder = join(tmpdir(), `loomwork-${uid}`);
  const isThere = () => lstatSync(folder, { throwIfNoEntry: false });
  if (!isThere()) mkdirSync(folder, { recursive: true, mode: 0o700 });
  // Anybody may put something of that name there, and would keep this user from ever starting.
  if (isThere()?.uid === uid) return join(folder, `${name}.sock`);
  mkdirSync(paths.userData, { recursive: true });
  return join(paths.userData, 'instance.sock');
};

/** Tells a socket from another one that has taken its place. */
const stampOf = (path: string) =>
  process.platform === 'win32' ? undefined : lstatSync(path, { throwIfNoEntry: false })?.ctimeMs;

/** "silent" is an instance that is there but doesn't answer, as when it has been stopped. */
type Answer = 'taken' | 'ending' | 'silent' | 'nobody';

/** Whether a running instance took the arguments over. A line feed ends them: Windows closes its pipes for both at once. */
const handOver = (path: string, message: SecondStart) =>
  new Promise<Answer>(resolve => {
    const socket = connect(path, () => socket.write(`${JSON.stringify(message)}\n`));
    socket.on('data', answer => resolve(answer.toString() as Answer));
    socket.on('error', ({ code }: NodeJS.ErrnoException) =>
      resolve(code === 'ECONNREFUSED' || code === 'ENOENT' ? 'nobody' : 'silent'),
    );
    socket.on('close', () => resolve('silent'));
    socket.setTimeout(5000, () => socket.destroy());
  });

/** How long a start waits for the end of the instance before it. */
const PATIENCE = 20_000;

export interface SecondStart {
  argv: string[];
  workingFolder: string;
}

/**
 * Makes this process the only instance with its data, and gives the function that ends this; or hands its arguments to
 * the one that runs, and gives nothing. `secondStart` answers false while this instance can't take others' arguments.
 */
export const requestInstanceLock = async (
  message: SecondStart,
  secondStart: (message: SecondStart) => boolean,
): Promise<(() => void) | undefined> => {
  const path = instanceAddress();
  const server = createServer(socket => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('data', chunk => {
      text += chunk;
      if (text.endsWith('\n')) socket.end(secondStart(JSON.parse(text) as SecondStart) ? 'taken' : 'ending');
    });
    socket.on('error', () => {});
  });
  const listen = () =>
    new Promise<boolean>((resolve, reject) => {
      server.once('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
      );
      server.listen(path, () => resolve(true));
    });
  for (const end = performance.now() + PATIENCE; performance.now() < end;) {
    if (await listen()) {
      server.unref();
      // Closing takes the socket's file away.
      const release = () => void server.close();
      process.once('exit', release);
      return release;
    }
    const stamp = stampOf(path);
    const answer = await handOver(path, message);
    if (answer === 'taken') return undefined;
    // Its owner was killed. Another start may have found that out as well, and be the owner by now.
    if (answer === 'nobody' && stampOf(path) === stamp) rmSync(path, { force: true });
    else await new Promise(done => setTimeout(done, 100));
  }
  throw new Error('Loomwork already runs, but doesn’t answer.');
};
