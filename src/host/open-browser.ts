/*
 * Starts the browser on a page server that already listens but can't answer yet. `openBrowser`
 * finds the program, binds a `PageSocket` to get the port that the browser is started with, and
 * decides between the lasting profile and a temporary one. Requests that come early are gathered
 * in the socket until `answerWith` is called, so the browser and the host can start side by side.
 * A failure of the start is no exception here but is handed on in the result.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { JsonStore } from './json-store';
import { paths } from './paths';
import { findBrowser } from './shell/find-browser';
import { launchBrowser, type RunningBrowser } from './shell/launch-browser';
import { profileIsFree, showLife } from './shell/profile-is-free';
import { hasSwitch, switchValue } from './start-arguments';
import { findStartFailure } from './start-failure';
import { toSize } from './views/bounds';

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

/** The server of our pages, before it is known who answers. What the browser asks until then waits. */
export class PageSocket {
  private readonly early: Parameters<Answer>[] = [];
  /**
   * Kept as a field because `answerWith` must take off the very function that the server was
   * created with. It has to stand above `server`, which reads it while the fields are set up.
   */
  private readonly hold: Answer = (...call) => void this.early.push(call);
  readonly server: Server = createServer(this.hold);

  async listen(): Promise<number> {
    this.server.keepAliveTimeout = 60_000;
    // Port 0 lets the system choose a free one, which is known only after listening has begun.
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject).listen(0, '127.0.0.1', resolve);
    });
    return (this.server.address() as AddressInfo).port;
  }

  /**
   * To be called once, as another call would add a second answerer beside the first. The holding
   * listener goes first, so that no request is both held and answered; then the held ones are
   * answered in the order they came.
   */
  answerWith(answer: Answer): void {
    this.server.off('request', this.hold).on('request', answer);
    for (const call of this.early.splice(0)) answer(...call);
  }
}

export interface OpenedBrowser extends RunningBrowser {
  executable: string;
  socket: PageSocket;
  size: { width: number; height: number };
  /** Nothing can be kept: the window is there to say so. */
  startFailure: unknown;
}

export const settingsFile = `${paths.userData}/config.json`;

/** Goes with the process. */
const passingProfile = () => {
  const folder = mkdtempSync(join(paths.temp, 'loomwork-browser-'));
  // Removal is synchronous because nothing asynchronous is completed any more once `exit` is
  // emitted.
  process.once('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }));
  return folder;
};

/** Most of the start is the browser's own; so it begins while the host is still being read. */
export async function openBrowser(): Promise<OpenedBrowser | undefined> {
  const executable = findBrowser();
  if (!executable) return undefined;
  const socket = new PageSocket();
  const port = await socket.listen();
  const size = toSize(new JsonStore(settingsFile).get('lastMainSize')) ?? { width: 1440, height: 900 };
  const lasting = `${paths.userData}/browser`;
  // The profile is looked at only if no other failure was found. A rejection becomes the value
  // itself, so either kind of failure leads to the temporary profile below.
  const startFailure = (await findStartFailure()) ?? (await profileIsFree(lasting).catch((error: unknown) => error));
  const profile = startFailure ? passingProfile() : lasting;
  const browser = launchBrowser({
    executable,
    port,
    profile,
    crashDumps: paths.logs,
    headless: hasSwitch('--headless'),
    readsAloud: hasSwitch('--force-renderer-accessibility'),
    remoteDebuggingPort: switchValue('--remote-debugging-port'),
    size,
  });
  if (!startFailure) void showLife(profile);
  return { executable, socket, size, startFailure, ...browser };
}
