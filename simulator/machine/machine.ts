import { createReadStream, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as turn } from 'node:timers/promises';
import { deviceModels } from '../../src/protocol/device-models';
import {
  COMMAND,
  FRAME_FILE,
  MACHINE_LIMITS,
  OK,
  type MachineFacts,
  type MachineStatus,
  type StoredFile,
} from '../../src/protocol/machine-commands';
import { type Faults, noFaults } from './faults';
import { FileWriter, type KeptFile } from './file-writer';
import type { PlannedMove } from './gcode-planner';
import { Head } from './head';
import { photograph, type Sheet } from './photograph';
import { PrintQueue } from './print-queue';
import { type MachineState, WorkState } from './work-state';

export type ModelName = keyof typeof MACHINE_LIMITS;

export interface MachineOptions extends Partial<MachineFacts> {
  model?: ModelName;
  /** How many times faster than a real machine; Infinity takes no time. */
  speed?: number;
}

/** The two quoted values of a command, or fewer. */
const quoted = (text: string) => [...text.matchAll(/"([^"]*)"/g)].map(match => match[1]);

const known = new Set<string>(Object.values(COMMAND));
const isOurs = (name: string) => known.has(name);

/** A file may still be on its way there. */
function removeFolder(folder: string): void {
  for (let tries = 10; ; tries--)
    try {
      return rmSync(folder, { recursive: true, force: true });
    } catch (error) {
      if (tries === 0) throw error;
    }
}

/** A machine without iron: it keeps what it is sent, does what it is told and remembers all of it. */
export class SimulatedMachine {
  readonly facts: MachineFacts;
  readonly model: ModelName;
  readonly head: Head;
  readonly work: WorkState;
  readonly faults: Faults = { ...noFaults };
  /** Every command and line that is no G-code, oldest first. */
  readonly commands: string[] = [];
  /** Lines of G-code that came one by one. */
  readonly streamed: string[] = [];
  /** How often someone has connected over the network. */
  openings = 0;
  networks = [
    { ssid: 'Workshop', level: -48 },
    { ssid: 'Küche', level: -67 },
  ];
  /** The password that the networks take. */
  password = 'sawdust42';
  network?: string;
  /** Where it would answer in the Wi-Fi network. */
  wifiAddress = '127.0.0.2';
  address = '0.0.0.0';
  readonly folder = mkdtempSync(join(tmpdir(), 'loomwork-machine-'));
  job?: KeptFile;
  frame?: KeptFile;
  /** What lies on the bed. */
  sheets: Sheet[] = [];
  /** How high the workpiece is at a place, in millimetres. */
  heightAt: (x: number, y: number) => number = () => 0;
  /** Only printers do one job after the other by themselves. */
  readonly prints?: PrintQueue;
  private readonly hearers = new Set<(line: string) => void>();
  private firmwares = 0;

  constructor({ model = 'Marlo', speed = 1, ...facts }: MachineOptions = {}) {
    const { power } = MACHINE_LIMITS[model];
    const { versionId, machineType } = deviceModels.find(({ extId }) => extId === model)!;
    this.model = model;
    this.facts = {
      snCode: `${model.toUpperCase()}0001`,
      power,
      name: model,
      version: `V40.${versionId}.006`,
      ...facts,
    };
    this.head = new Head(MACHINE_LIMITS[model], speed);
    if (machineType === 'PRINT') this.prints = new PrintQueue();
    this.work = new WorkState(() => this.report());
  }

  /** Hears what the machine says by itself. Gives the function that ends it. */
  hear(hearer: (line: string) => void): () => void {
    this.hearers.add(hearer);
    return () => this.hearers.delete(hearer);
  }

  /** What it answers, or nothing when the line is no command. */
  answer(line: string): string | undefined {
    const [name = '', ...rest] = line.trim().split(' ');
    if (!isOurs(name)) return undefined;
    this.commands.push(line.trim());
    return `${name} ${this.reply(name, rest.join(' '))}`;
  }

  /** Keeps a file whole; what was there under its role goes. */
  async store(name: string, content: AsyncIterable<Uint8Array>): Promise<StoredFile> {
    const file = new FileWriter(this.folder, name);
    for await (const chunk of content) file.write(chunk);
    return this.keep(file);
  }

  keep(writer: FileWriter): StoredFile {
    const file = writer.end();
    const role = file.name === FRAME_FILE ? 'frame' : 'job';
    // A print may still wait for its turn, and the way round a job is shown until somebody ends that.
    if (this[role] && !this.prints && !this.work.isAt('FRAME_WORKING')) rmSync(this[role].path, { force: true });
    this[role] = file;
    const { name, size, md5 } = file;
    return { name, size, md5 };
  }

  /** Takes the version that a firmware image names, if it is one. */
  install(image: Uint8Array): boolean {
    const version = /\d{2}\.\d{2,3}\.\d{3}/.exec(Buffer.from(image.subarray(2048, 2176)).toString('latin1'))?.[0];
    if (version) Object.assign(this.facts, { version: `V${version}` });
    this.firmwares++;
    return version !== undefined;
  }

  /** What its camera sees, as a JPEG. */
  photograph(): Promise<Uint8Array> {
    return photograph(MACHINE_LIMITS[this.model], this.sheets, this.head.record);
  }

  get firmwareUpdates(): number {
    return this.firmwares;
  }

  /** Carries out a line that came by itself. False when the machine was stopped meanwhile. */
  async stream(lines: string[], onDone: (line: string) => void): Promise<boolean> {
    const { planner } = this.head;
    const moves: PlannedMove[] = [];
    const first = this.streamed.length;
    const before = planner.line;
    for (const line of lines) {
      this.streamed.push(line);
      moves.push(...planner.read(line));
    }
    moves.push(...planner.flush());
    let next = 0;
    for (let at = 0; at < lines.length; at++) {
      const start = next;
      while (next < moves.length && moves[next].line <= before + at + 1) next++;
      if (next > start && !(await this.head.follow(moves.slice(start, next)))) return false;
      onDone(this.streamed[first + at]);
    }
    return true;
  }

  /** The one button on its front: starts the job that was sent last, holds it, and lets it go on. */
  pressButton(): void {
    const command = this.work.isAt('START_PROCESS')
      ? COMMAND.pause
      : this.work.isAt('PAUSE_PROCESS')
        ? COMMAND.resume
        : COMMAND.start;
    this.reply(command, '');
  }

  /** Ends whatever it does and forgets its files. */
  dispose(): void {
    this.prints?.clear();
    this.stop('IDLE');
    this.work.dispose();
    this.hearers.clear();
    removeFolder(this.folder);
  }

  private get status(): MachineStatus {
    return { ...this.work.status, ...(this.prints && { prints: this.prints.list }) };
  }

  private report(): void {
    this.prints?.follow(this.work.status);
    this.tell(`${COMMAND.status} ${JSON.stringify(this.status)}`);
    this.beginNextPrint();
  }

  private beginNextPrint(): void {
    const next = this.work.isAt('IDLE', 'SLEEP') && this.prints?.next;
    if (next) this.begin(next.file, 'START_PROCESS', next.taskId);
  }

  private tell(line: string): void {
    for (const hearer of this.hearers) hearer(line);
  }

  private reply(name: string, argument: string): string {
    const { facts, work } = this;
    const isMeant = [undefined, work.status.taskId].includes(quoted(argument)[0]);
    switch (name) {
      case COMMAND.version:
        return facts.version;
      case COMMAND.name:
        return facts.name;
      case COMMAND.facts:
        return JSON.stringify(facts);
      case COMMAND.address:
        return this.address;
      case COMMAND.networks:
        return JSON.stringify(this.networks);
      case COMMAND.signal:
        return String(this.networks.find(({ ssid }) => ssid === this.network)?.level ?? 0);
      case COMMAND.joinWifi:
        return this.join(quoted(argument));
      case COMMAND.rename:
        facts.name = quoted(argument)[0] ?? facts.name;
        return OK;
      case COMMAND.status:
        return JSON.stringify(this.status);
      case COMMAND.job: {
        const { name: title, size, md5 } = this.job ?? {};
        return this.job ? JSON.stringify({ name: title, size, md5 }) : 'null';
      }
      case COMMAND.start:
        return this.start(this.job, 'START_PROCESS', quoted(argument)[0] ?? argument);
      case COMMAND.frame: {
        const [md5 = this.frame?.md5] = quoted(argument);
        return md5 === this.frame?.md5 ? this.start(this.frame, 'FRAME_WORKING', '') : 'error other file';
      }
      case COMMAND.pause:
        if (!work.isAt('START_PROCESS') || !isMeant) return 'error nothing runs';
        this.head.pause();
        work.set('PAUSE_PROCESS');
        return OK;
      case COMMAND.resume:
        if (!work.isAt('PAUSE_PROCESS') || !isMeant) return 'error nothing waits';
        this.head.resume();
        work.set('START_PROCESS');
        return OK;
      case COMMAND.standby:
        if (this.model !== 'KM410') return 'error unknown';
        if (work.isAt('START_PROCESS', 'PAUSE_PROCESS')) return 'error busy';
        this.stop(argument === 'on' ? 'SLEEP' : 'IDLE');
        return OK;
      case COMMAND.measure: {
        const [x, y] = argument.split(' ').map(Number);
        if (work.isAt('START_PROCESS', 'PAUSE_PROCESS')) return 'error busy';
        const height = this.heightAt(x, y);
        return Number.isFinite(height) ? height.toFixed(2) : 'error out of reach';
      }
      case COMMAND.withdraw: {
        const [taskId = ''] = quoted(argument);
        if (work.status.taskId === taskId && work.isAt('START_PROCESS', 'PAUSE_PROCESS')) this.stop('CANCEL_PROCESS');
        else if (this.prints) {
          this.prints.withdraw(taskId);
          this.report();
        }
        return OK;
      }
      default:
        this.stop(work.isAt('START_PROCESS', 'PAUSE_PROCESS') ? 'CANCEL_PROCESS' : 'IDLE');
        return OK;
    }
  }

  private join([ssid, password]: string[]): string {
    if (!this.networks.some(network => network.ssid === ssid) || password !== this.password) return 'error refused';
    this.network = ssid;
    setTimeout(() => (this.address = this.wifiAddress), 500).unref();
    return OK;
  }

  private stop(state: MachineState): void {
    this.head.stop();
    this.work.end(state);
  }

  private start(file: KeptFile | undefined, state: MachineState, taskId: string): string {
    if (!file) return 'error no file';
    const fileId = file.name.replace(/\.\w+$/, '');
    const id = taskId || fileId;
    // Another computer may have sent its own file since this one was confirmed.
    if (id !== fileId && state === 'START_PROCESS') return 'error other file';
    if (this.prints && state === 'START_PROCESS') {
      this.prints.add(file, id);
      this.report();
      return OK;
    }
    if (this.work.isAt('START_PROCESS', 'PAUSE_PROCESS')) return 'error busy';
    this.stop('IDLE');
    this.begin(file, state, id);
    return OK;
  }

  private begin(file: KeptFile, state: MachineState, taskId: string): void {
    const run = this.work.begin(state, taskId);
    this.run(file, run, state === 'FRAME_WORKING').catch((error: unknown) => {
      // Its files go with the machine, perhaps as it begins with them.
      if (this.work.isRunning(run)) throw error;
    });
  }

  protected async run({ path, lines }: KeptFile, run: number, isFrame: boolean): Promise<void> {
    const { head, work } = this;
    const begin = head.seconds;
    head.line = 0;
    const tell = () => {
      const { lines: done, seconds } = head.behind;
      work.progress(isFrame ? 0 : done / lines, seconds - begin);
    };
    work.measure = tell;
    const follow = async (moves: PlannedMove[]) => {
      // A few at a time, so that its progress can be seen.
      for (let at = 0; at < moves.length; at += 50) {
        const part = moves.slice(at, at + 50);
        if (!(await head.follow(part)) || !work.isRunning(run)) return false;
        tell();
      }
      await turn();
      return work.isRunning(run);
    };
    do {
      head.planner.reset();
      let rest = '';
      for await (const chunk of createReadStream(path, 'latin1') as AsyncIterable<string>) {
        const texts = (rest + chunk).split('\n');
        rest = texts.pop()!;
        if (!(await follow(texts.flatMap(text => head.planner.read(text))))) return;
      }
      if (!(await follow([...head.planner.read(rest), ...head.planner.flush()]))) return;
    } while (isFrame);
    head.planner.reset();
    work.end('FINISH_PROCESS');
  }
}
