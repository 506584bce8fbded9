import { execFileSync, fork } from 'node:child_process';
import { existsSync, mkdtempSync, rmdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { PendingRequests } from '../../src/protocol/correlation';

/** A number makes each answer so many milliseconds late. */
export type Mood = 'well' | 'silent' | 'full' | 'read-only' | 'locked' | 'away' | number;

/** Linux shows a drive that a program makes up to administrators, and to everybody below `unshare -Urm`. */
export const canMount = process.platform === 'linux' && process.getuid?.() === 0 && existsSync('/dev/fuse');

/**
 * A drive of the user's that sleeps, fills up and goes read-only on request. Tests look at its files without passing
 * through the system, where they would wait like everybody else.
 */
export class LyingDrive {
  private constructor(
    readonly folder: string,
    private readonly program: ReturnType<typeof fork>,
    private readonly requests: PendingRequests<unknown>,
  ) {}

  static async plugIn(): Promise<LyingDrive> {
    const folder = mkdtempSync(join(tmpdir(), 'loomwork-drive-'));
    const program = fork(resolve('tests/helpers/drive.mjs'), [folder], { serialization: 'advanced', execArgv: [] });
    const requests = new PendingRequests();
    const ready = requests.add({ id: '0', timeout: 10_000 });
    program.on('message', ([id, answer]: [number, unknown]) => requests.resolve(String(id), answer));
    program.on('exit', () => requests.rejectAll(new Error('The drive has gone.')));
    await ready.reply;
    return new LyingDrive(folder, program, requests);
  }

  feel(mood: Mood): Promise<unknown> {
    return this.ask('feel', mood);
  }

  /** Puts files onto the drive as if another computer did. */
  put(files: Record<string, Uint8Array | string>): Promise<unknown> {
    return this.ask('put', Object.entries(files));
  }

  async files(): Promise<Map<string, Uint8Array>> {
    return new Map((await this.ask('files')) as [string, Uint8Array][]);
  }

  /** Whoever still waits for it gets an error. */
  async pull(): Promise<void> {
    const ended = new Promise(done => this.program.once('exit', done));
    this.program.kill('SIGKILL');
    await ended;
    execFileSync('umount', ['-l', this.folder], { stdio: 'ignore' });
    rmdirSync(this.folder);
  }

  private ask(name: string, value?: unknown): Promise<unknown> {
    const { id, reply } = this.requests.add({ timeout: 10_000 });
    this.program.send([id, name, value]);
    return reply;
  }
}
