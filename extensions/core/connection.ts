import type { DeviceApis, DeviceApiEntry, MachineHandle } from '@/bridge/device-types';
import { type MachineOrders, REFUSES } from '@/protocol/machine-orders';
import { readReport } from '@/protocol/machine-report';
import {
  COMMAND,
  OK,
  quote,
  type MachineFacts,
  type MachineStatus,
  type StoredFile,
} from '@/protocol/machine-commands';

export type CommandName = keyof typeof COMMAND;

/** How long a machine may take to confirm; longer than any answer takes on its way. */
const CONFIRMATION = 3000;
const HEARING = 200;

const fromJson = (text?: string) => {
  try {
    return text ? (JSON.parse(text) as unknown) : undefined;
  } catch {
    return undefined;
  }
};

/** What the bridge needs to know of each command. The same holds for every kind of connection. */
export const commandEntries: DeviceApiEntry[] = [
  ...Object.entries(COMMAND).map(([name, cmd]) => ({
    name,
    cmd,
    type: 'get' as const,
    options: { timeout: CONFIRMATION },
  })),
  {
    // Under this name the application asks before it knows which package it needs.
    name: 'snPower',
    cmd: COMMAND.facts,
    type: 'get' as const,
    options: { timeout: CONFIRMATION, dataTransform: (text?: string) => fromJson(text) ?? {} },
  },
  {
    name: 'getWifiSignalStrength',
    cmd: COMMAND.signal,
    type: 'get' as const,
    options: { timeout: CONFIRMATION, dataTransform: (text?: string) => Number(text) || 0 },
  },
];

/** What the host needs to steer the machine without us. */
export const orders: Omit<MachineOrders, 'machine'> = {
  start: COMMAND.start,
  frame: COMMAND.frame,
  pause: COMMAND.pause,
  resume: COMMAND.resume,
  namesJobs: true,
  stop: COMMAND.stop,
  confirmed: OK,
  report: COMMAND.status,
  facts: COMMAND.facts,
};

/** Speaks with a connected machine. Whatever it doesn't confirm has failed. */
export class MachineConnection {
  constructor(readonly handle: MachineHandle) {}

  /** The machine's answer, without the command's name. */
  async ask(name: CommandName, argument = ''): Promise<string> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const late = new Promise<never>((_, fail) => {
      const giveUp = () => fail(new Error(`The machine doesn’t answer (${name}).`));
      // A page that was busy for so long may have the answer, and hears it only now.
      timer = setTimeout(() => (timer = setTimeout(giveUp, HEARING)), CONFIRMATION);
    });
    try {
      const answer: unknown = await Promise.race([this.handle.apis[name](argument), late]);
      if (typeof answer !== 'string') throw new Error(`The machine doesn’t answer (${name}).`);
      return answer.trim();
    } finally {
      clearTimeout(timer);
    }
  }

  async command(name: CommandName, argument = ''): Promise<void> {
    const answer = await this.ask(name, argument);
    if (answer !== OK) throw new Error(`${REFUSES} (${name}): ${answer}`);
  }

  /** Asked twice: without them there is no connection, and one answer may get lost. */
  async facts(): Promise<Partial<MachineFacts>> {
    const text = await this.ask('facts').catch(() => this.ask('facts'));
    return (fromJson(text) as Partial<MachineFacts> | undefined) ?? {};
  }

  /** Asked twice, too: over a cable, sending the job again would take minutes. */
  async storedJob(): Promise<StoredFile | null> {
    const text = await this.ask('job').catch(() => this.ask('job'));
    return (fromJson(text) as StoredFile | null | undefined) ?? null;
  }

  /** The last report that has come by itself since the machine was asked for one. */
  private told?: MachineStatus;

  /** What it says by itself, if that is a report. */
  hear(message: string | Uint8Array): MachineStatus | undefined {
    if (typeof message !== 'string' || !message.startsWith(`${COMMAND.status} {`)) return undefined;
    const report = readReport(message.slice(COMMAND.status.length)) as MachineStatus | undefined;
    this.told = report ?? this.told;
    return report;
  }

  /** What it does. Each change is told once: an answer that comes after it must not take it back. */
  async status(): Promise<MachineStatus> {
    this.told = undefined;
    // While a page begins, an answer may come too late; without it a running job would seem to have gone.
    const asking = this.ask('status').catch(() => this.ask('status'));
    const answer = await asking.catch((error: unknown) => {
      if (!this.told) throw error;
    });
    return this.told ?? (JSON.parse(answer!) as MachineStatus);
  }

  /** Operations that the application calls by name. */
  get named(): DeviceApis {
    return {
      ...this.handle.apis,
      listWifi: async () => fromJson(await this.ask('networks')) ?? [],
      configWifi: ({ data }: { data: { username: string; passwd: string } }) =>
        this.command('joinWifi', `${quote(data.username)} ${quote(data.passwd)}`),
      ip: () => this.ask('address'),
      setDeviceName: ({ data }: { data: { deviceName: string } }) => this.command('rename', quote(data.deviceName)),
    };
  }
}
