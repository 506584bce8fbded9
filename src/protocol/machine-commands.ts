/**
 * What our machines understand over every kind of connection. Commands and answers are lines; an answer begins with the
 * command's name. No name begins another, so that an answer can't be taken for that of another command.
 */
export const MACHINE_COMMAND = {
  /** "V40.51.012": the second number is the model's. */
  VERSION: 'M99',
  NAME: 'M100',
  /** With the new name as a JSON text. */
  RENAME: 'M101',
  /** Answers a state line; the machine sends one by itself with every change, and each second while it works. */
  STATE: 'M222',

  /** Takes the stored file of this name as the job and waits for the button on the machine. */
  PREPARE: 'M311',
  /** Starts the job that waits, as the button does. */
  START: 'M312',
  /** The beam is off before the machine answers; so it is with CANCEL and STOP_FRAMING. */
  PAUSE: 'M313',
  CONTINUE: 'M314',
  CANCEL: 'M315',
  /** Moves around the job with the stored file of this name, again and again. */
  FRAME: 'M316',
  STOP_FRAMING: 'M317',
  /** Answers `StoredFile` for the file that came last. */
  STORED_FILE: 'M318',

  /** Network name and password, both as JSON texts. */
  JOIN_WIFI: 'M2001',
  /** Answers a JSON list of `{ssid, level}`. */
  LIST_WIFI: 'M2002',
  /** Answers `MachineIdentity`. */
  IDENTITY: 'M2003',
  /** "0.0.0.0" while the machine is in no network. */
  ADDRESS: 'M2004',
  /** In dBm; 0 without Wi-Fi. */
  SIGNAL: 'M2005',
} as const;
export type MACHINE_COMMAND = (typeof MACHINE_COMMAND)[keyof typeof MACHINE_COMMAND];

/** Whoever commands something hears this, or "error" with a reason. */
export const DONE = 'ok';

export interface MachineIdentity {
  snCode: string;
  /** In watts; 0 without a laser. */
  power: number;
}

export interface StoredFile {
  name: string;
  bytes: number;
  /** XOR of all groups of four bytes, the last one filled up with zeros, as eight hexadecimal digits. */
  checksum: string;
}

/** Over the network, files come by HTTP; the name is a query's `name`. The answer is `{code: 0}` or `{code, msg}`. */
export const MACHINE_UPLOAD = { file: '/cnc/data', firmware: '/system/firmware' } as const;

/** Digits of a state line. Those of a machine that rests are 1 and 3. */
const states = {
  0: 'error',
  1: 'IDLE',
  2: 'FRAME_READY',
  3: 'SLEEP',
  4: 'FRAME_WORKING',
  5: 'BEFORE_START',
  6: 'START_PROCESS',
  7: 'PAUSE_PROCESS',
  8: 'FINISH_PROCESS',
  9: 'CANCEL_PROCESS',
} as const;
export type MachineState = (typeof states)[keyof typeof states];

export interface StateReport {
  state: MachineState;
  /** Name of the job's file. */
  task?: string;
  /** From 0 to 1. */
  progress?: number;
  /** Seconds that the job has been worked on. */
  seconds?: number;
}

/** "M222 S6 P42 E120 PC_Marlo_A1_1767" */
export function writeStateLine({ state, task = '', progress = 0, seconds = 0 }: StateReport): string {
  const digit = Object.entries(states).find(([, name]) => name === state)![0];
  const job = task && ` P${Math.floor(progress * 100)} E${Math.round(seconds)} ${task}`;
  return `${MACHINE_COMMAND.STATE} S${digit}${job}`;
}

export function readStateLine(line: string): StateReport | undefined {
  const parts = /^M222 S(\d)(?: P(\d+) E(\d+) (.+))?$/.exec(line.trim());
  if (!parts) return undefined;
  const [, digit, percent, seconds, task] = parts;
  const state = states[Number(digit) as keyof typeof states];
  return task ? { state, task, progress: Number(percent) / 100, seconds: Number(seconds) } : { state };
}
