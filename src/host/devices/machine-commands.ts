import type { CommandProtocol } from '@/protocol/machine-requests';
import { BYTE_FRAME, frameOf } from './byte-frames';

export type MachineMessage = string | Uint8Array;

export interface MachineCommand {
  sendCmd: string | Buffer;
  /** Whether a message is the answer; `expected` stands for the beginning of a text. */
  checkResponse(message: MachineMessage, expected?: string): boolean;
  transformResponse(message: MachineMessage): unknown;
}

const textOf = (message: MachineMessage): string =>
  typeof message === 'string' ? message : Buffer.from(message).toString();
const beginsWith = (message: MachineMessage, head: Uint8Array): boolean =>
  typeof message !== 'string' && head.every((byte, at) => message[at] === byte);

const plainCommand = (cmd: string): MachineCommand => {
  const [name = ''] = cmd.split(' ');
  return {
    sendCmd: cmd,
    checkResponse: (message, expected = cmd) => typeof message === 'string' && message.startsWith(expected),
    // A machine may repeat the whole command or only its name.
    transformResponse: message => {
      const text = textOf(message);
      const known = [cmd, name].find(one => text.startsWith(one)) ?? '';
      return text.slice(known.length).trim();
    },
  };
};

const framedCommand = (cmd: string, prefix: number[]): MachineCommand => {
  const head = Buffer.from([BYTE_FRAME.head, ...prefix, ...Buffer.from(cmd.split(' ')[0])]);
  return {
    sendCmd: frameOf([...prefix, ...Buffer.from(cmd), 0x0a]),
    checkResponse: message => beginsWith(message, head),
    transformResponse: message => textOf(message.slice(head.length, -3)).trim(),
  };
};

const bootCommand = (prefix: number[]): MachineCommand => ({
  sendCmd: Buffer.from(prefix),
  checkResponse: message => beginsWith(message, Buffer.from(prefix.slice(0, 3))),
  transformResponse: message => textOf(message.slice(4, -2)).trim(),
});

function commandFor(cmd: string, { type, prefix = [] }: CommandProtocol): MachineCommand {
  if (type === 'f0f7') return framedCommand(cmd, prefix);
  return type === 'boot' ? bootCommand(prefix) : plainCommand(cmd);
}

/** A "set" takes the first message that arrives for its answer. */
export const makeCmd = (cmd: string, kind: 'get' | 'set', protocol: CommandProtocol = {}): MachineCommand => {
  const command = commandFor(cmd, protocol);
  return kind === 'get' ? command : { ...command, checkResponse: () => true, transformResponse: message => message };
};
