import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { SHELL_ORIGIN } from '@/protocol/shell-page';
import { BrowserConnection } from './browser-connection';
import { lastPlace } from './last-place';
import { prepareProfile } from './prepare-profile';
import { systemLanguages } from './system-languages';

export interface BrowserOptions {
  executable: string;
  /** Folder of the browser's profile. */
  profile: string;
  /** Folder for the dumps of crashed processes. */
  crashDumps: string;
  /** Port of the server that answers for all of our origins. */
  port: number;
  headless: boolean;
  /** For a screen reader. Without one the pages are spared the work. */
  readsAloud: boolean;
  remoteDebuggingPort?: string;
  size: { width: number; height: number };
}

/** Services that the browser would call at each start for itself, whatever its switches say. */
const silenced = ['update.googleapis.com', 'clients2.google.com'].map(name => `MAP ${name} ~NOTFOUND`);

/**
 * Our names lead to us at their own port only. At any other port whoever listens there, be it for another user of this
 * computer, would be sent the window's key: cookies know no ports.
 */
const ownNames = (port: number) => [
  `MAP *.localhost:80 127.0.0.1:${port}`,
  'MAP loomwork.localhost ~NOTFOUND',
  'MAP *.loomwork.localhost ~NOTFOUND',
];

const headlessSwitches = ['--headless=new', '--mute-audio', '--use-angle=swiftshader'];

export interface RunningBrowser {
  process: ChildProcess;
  /** Settles when the browser has ended, be it before anybody asked. */
  ended: Promise<void>;
  connection: BrowserConnection;
}

export const launchBrowser = (options: BrowserOptions): RunningBrowser => {
  const { executable, profile, crashDumps, port, headless, remoteDebuggingPort, size } = options;
  prepareProfile(profile);
  const languages = systemLanguages();
  const place = lastPlace(profile);
  const args = [
    `--app=${SHELL_ORIGIN}/`,
    `--user-data-dir=${profile}`,
    // Fixed addresses on a free port: stored data stays with its origin.
    `--host-resolver-rules=${[...ownNames(port), ...silenced].join()}`,
    '--remote-debugging-pipe',
    `--window-size=${size.width},${size.height}`,
    ...(place ? [`--window-position=${place.x},${place.y}`] : []),
    // The browser asks its maker at each start who is signed in; it doesn't reach anybody here.
    '--gaia-url=https://accounts.invalid',
    '--no-proxy-server',
    options.readsAloud ? '--force-renderer-accessibility' : '--disable-renderer-accessibility',
    // Without a graphics processor, as in a virtual machine, the canvas is drawn in software.
    '--enable-unsafe-swiftshader',
    // There the window would keep parts of what has lain over the canvas, such as the preview of a job.
    '--ui-disable-partial-swap',
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-default-apps',
    '--disable-extensions',
    '--disable-features=Translate,MediaRouter,OptimizationHints',
    '--no-first-run',
    '--hide-crash-restore-bubble',
    '--no-default-browser-check',
    '--password-store=basic',
    // A graphics process that has crashed twice may start once more.
    '--disable-domain-blocking-for-3d-apis',
    '--disable-gpu-process-crash-limit',
    // Hides the warning bar about the resolver rule.
    '--test-type',
    ...(languages.length ? [`--accept-lang=${languages.join()}`] : []),
    ...(headless ? headlessSwitches : []),
    ...(remoteDebuggingPort ? [`--remote-debugging-port=${remoteDebuggingPort}`] : []),
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    // On Windows a browser that an administrator or an old program has started would start itself anew, without our pipe.
    '--do-not-de-elevate',
    '--edge-skip-compat-layer-relaunch',
  ];
  // With the first variable the browser keeps dumps and sends them nowhere; the second says where.
  const env = { ...process.env, CHROME_HEADLESS: '1', BREAKPAD_DUMP_LOCATION: crashDumps };
  // Ctrl+C in a terminal ends all of its group at once. The host alone shall hear it: it lets the pages write their
  // work and ends the browser then.
  const detached = process.platform !== 'win32';
  const child = spawn(executable, args, { env, detached, stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] });
  const ended = new Promise<void>(resolve => {
    child.once('exit', () => resolve());
    child.once('error', error => {
      console.error('=> browser error', error.message);
      resolve();
    });
  });
  const connection = new BrowserConnection(child.stdio[3] as Writable, child.stdio[4] as Readable);
  return { process: child, ended, connection };
};
