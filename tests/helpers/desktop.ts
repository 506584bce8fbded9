import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import type { Readable } from 'node:stream';
import { waitFor } from '../app';

const NEEDED = ['Xvfb', 'openbox', 'xdotool', 'xmessage'];

/**
 * A display with a window manager, as on a user's desk. Only here a window can lie behind another one, and a key reaches
 * whatever the system has given the keyboard; what the browser's driver presses arrives in any case.
 */
export class Desktop {
  static readonly isThere = NEEDED.every(name => spawnSync('which', [name]).status === 0);

  private readonly programs: ChildProcess[] = [];
  private constructor(
    private readonly server: ChildProcess,
    readonly display: string,
  ) {}

  static async start(): Promise<Desktop> {
    const screen = ['-screen', '0', '1600x1000x24', '-nolisten', 'tcp'];
    const server = spawn('Xvfb', ['-displayfd', '3', ...screen], { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
    let display = '';
    (server.stdio[3] as Readable).on('data', (chunk: Buffer) => (display += chunk.toString()));
    await waitFor(() => display.endsWith('\n'), 'the display');
    const desktop = new Desktop(server, `:${display.trim()}`);
    desktop.open('openbox');
    await waitFor(() => desktop.tell('get_desktop'), 'the window manager');
    return desktop;
  }

  open(program: string, ...args: string[]): ChildProcess {
    const opened = spawn(program, args, { env: { ...process.env, DISPLAY: this.display }, stdio: 'ignore' });
    this.programs.push(opened);
    return opened;
  }

  /** Keys that are held together, as in "ctrl+s". */
  press(keys: string): void {
    this.tell('key', '--delay', '40', keys);
  }

  /** The title of the window that has the keyboard. */
  front(): string {
    return this.tell('getwindowfocus', 'getwindowname');
  }

  async seesInFront(title: string): Promise<void> {
    await waitFor(() => this.front().includes(title), `“${title}” in front`, 60_000);
  }

  /** Looks at another program for as long as something takes, and comes back. */
  async elsewhere(meanwhile: () => Promise<unknown>): Promise<void> {
    const own = this.front();
    const other = this.open('xmessage', '-title', 'Another program', 'Some news');
    await this.seesInFront('Another program');
    try {
      await meanwhile();
    } finally {
      other.kill();
    }
    await this.seesInFront(own);
    // No hand is quicker at the keys.
    await new Promise(done => setTimeout(done, 600));
  }

  /** Minimises the window in front, and brings it back. */
  async minimise(): Promise<void> {
    const own = this.front();
    const id = this.tell('getwindowfocus');
    this.tell('windowminimize', id);
    await waitFor(() => this.front() !== own, 'the minimised window');
    this.tell('windowactivate', id);
    await this.seesInFront(own);
    await new Promise(done => setTimeout(done, 600));
  }

  close(): void {
    for (const program of this.programs) program.kill();
    this.server.kill();
  }

  private tell(...words: string[]): string {
    const { stdout } = spawnSync('xdotool', words, {
      env: { ...process.env, DISPLAY: this.display },
      encoding: 'utf8',
    });
    return stdout.trim();
  }
}
