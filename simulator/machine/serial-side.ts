import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readlinkSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { frameOf } from '../../src/host/devices/byte-frames';
import { MessageReader } from '../../src/host/devices/serial/message-reader';
import { BootLoader } from './boot-loader';
import { sendWith } from './faults';
import { FileReceiver } from './file-receiver';
import type { SimulatedMachine } from './machine';

/** What one open file of a program is; nothing when the program has just closed it. */
const fileAt = (link: string): string | undefined => {
  try {
    return readlinkSync(link);
  } catch {
    return undefined;
  }
};

/** Whether any program has a terminal open; Linux shows it. */
const isOpenSomewhere = (terminal: string, except: number): boolean => {
  for (const pid of readdirSync('/proc')) {
    if (!/^\d+$/.test(pid) || Number(pid) === except) continue;
    try {
      const folder = `/proc/${pid}/fd`;
      // Its own shell holds it as input and output.
      if (readdirSync(folder).some(fd => Number(fd) > 2 && fileAt(join(folder, fd)) === terminal)) return true;
    } catch {
      // It has ended, or belongs to someone else.
    }
  }
  return false;
};

/**
 * The machine's USB cable. Plugged in, it shows as an entry of the folder that LOOMWORK_SERIAL_PORTS names, with a
 * terminal behind it; the tool `script` of util-linux makes that.
 */
export class SerialSide {
  readonly path: string;
  private terminal: { name: string; process: ChildProcess } | undefined;
  private readonly reader: MessageReader;
  readonly boot: BootLoader;
  private readonly files: FileReceiver;
  private waiting: string[] = [];
  private isWorking = false;
  private idleSince = 0;
  private oks = 0;
  private readonly stopHearing: () => void;

  constructor(
    private readonly machine: SimulatedMachine,
    readonly folder = join(machine.folder, 'ports'),
    name = `${machine.model}-${machine.facts.snCode}`,
  ) {
    mkdirSync(folder, { recursive: true });
    this.path = join(folder, name);
    this.boot = new BootLoader(machine, payload => this.sendFrame(payload));
    this.files = new FileReceiver(machine, frame => this.send(frame));
    const hearer = {
      line: (text: string) => this.takeLine(text.replace(/\r$/, '')),
      frame: (frame: Buffer) => this.takeFrame(frame),
      transfer: (frame: Buffer) => this.files.take(frame),
    };
    // A block of a file is long, and a busy computer sends it in pieces.
    this.reader = new MessageReader(hearer, 2000);
    this.stopHearing = machine.hear(line => {
      if (this.isOpen && !this.boot.isSilent) this.send(`${line}\n`);
    });
  }

  /** Whether a program uses the port now. */
  get isOpen(): boolean {
    const { terminal } = this;
    return terminal !== undefined && isOpenSomewhere(terminal.name, terminal.process.pid!);
  }

  async plug(): Promise<this> {
    if (this.terminal) return this;
    // The shell in the terminal only holds it open, and no longer than we live.
    const hold = `stty raw -echo; tty; while kill -0 ${process.pid} 2>/dev/null; do sleep 1; done`;
    const child = spawn('script', ['-qfc', hold, '/dev/null'], {
      stdio: ['pipe', 'pipe', 'ignore'],
      env: { ...process.env, SHELL: '/bin/sh' },
    });
    child.stdin.on('error', () => {});
    const [first] = (await Promise.race([once(child.stdout, 'data'), once(child, 'error')])) as [Buffer | Error];
    if (first instanceof Error) throw first;
    const name = first.toString().trim();
    this.terminal = { name, process: child };
    this.reader.reset();
    child.stdout.on('data', (bytes: Buffer) => this.reader.push(bytes));
    symlinkSync(name, this.path);
    return this;
  }

  async unplug(): Promise<void> {
    const { terminal } = this;
    this.terminal = undefined;
    rmSync(this.path, { force: true });
    if (!terminal) return;
    const { process: child } = terminal;
    const ended = child.exitCode === null && child.signalCode === null ? once(child, 'exit') : undefined;
    // Asked politely it takes two seconds.
    child.kill('SIGKILL');
    await ended;
  }

  async dispose(): Promise<void> {
    this.stopHearing();
    await this.unplug();
    this.files.dispose();
  }

  private send(data: string | Buffer): void {
    sendWith(this.machine.faults, Buffer.from(data), bytes => this.terminal?.process.stdin?.write(bytes));
  }

  private sendFrame(payload: number[] | Buffer): void {
    const frame = frameOf(payload);
    if (this.machine.faults.badChecksum) frame[frame.length - 2] ^= 1;
    this.send(frame);
  }

  private takeLine(text: string): void {
    if (this.boot.isSilent) return;
    const answer = this.boot.answer(text) ?? this.machine.answer(text);
    if (answer !== undefined) {
      this.send(`${answer}\n`);
      return;
    }
    this.waiting.push(text);
    if (!this.isWorking) void this.work();
  }

  /** A frame for a board names the board first; a framed command has its name somewhere, and a line feed at its end. */
  private takeFrame(frame: Buffer): void {
    const isForBoard = [16, 17, 97].includes(frame[2]);
    const text = isForBoard ? '' : /M\d.*\n/.exec(frame.toString('latin1', 0, frame.length - 2))?.[0];
    if (!text) return this.boot.take(frame.subarray(1, -2));
    const answer = this.machine.answer(text);
    const prefix = frame.subarray(1, frame.indexOf(text));
    if (answer) this.sendFrame(Buffer.concat([prefix, Buffer.from(`${answer}\n`)]));
  }

  private async work(): Promise<void> {
    this.isWorking = true;
    const { machine } = this;
    const { standingPower } = machine.head.planner;
    if (standingPower > 0) machine.head.rest(performance.now() - this.idleSince, standingPower);
    // What comes in one piece is carried out in one go.
    await new Promise(setImmediate);
    while (this.waiting.length > 0) {
      const isWhole = await machine.stream(this.waiting.splice(0), () => this.confirm());
      if (!isWhole) this.waiting.length = 0;
    }
    this.idleSince = performance.now();
    this.isWorking = false;
  }

  private confirm(): void {
    const { lostOk } = this.machine.faults;
    this.oks++;
    if (!lostOk || this.oks % lostOk !== 0) this.send('ok\n');
  }
}
