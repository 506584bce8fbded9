import { randomUUID } from 'node:crypto';
import type { RawData, WebSocket } from 'ws';
import type { CommandProtocol } from '@/protocol/machine-requests';
import { isMatchF0F7 } from '../byte-frames';
import { type MachineMessage, makeCmd } from '../machine-commands';
import { MessageStream } from '../message-stream';
import type { ChildHandler } from './child-process';
import { OWN_CLOSE, SocketService } from './socket-service';

export interface SocketCommand {
  cmd: string;
  args?: unknown;
  /** "get" waits for an answer. */
  type?: string;
  timeout?: number;
  protocol?: CommandProtocol;
  [option: string]: unknown;
}

const COMMAND_LIMIT = 5000;
const HEARTBEAT = 1000;
const SILENCE = 10_000;
/** Before the text of a byte message stands something that nobody reads. */
const HEADER = 10;

const utf8 = new TextDecoder('utf-8', { fatal: true });
const decodeText = (bytes: Uint8Array): string => {
  try {
    return utf8.decode(bytes);
  } catch {
    return Buffer.from(bytes).toString('latin1');
  }
};

const decode = (data: RawData, isBinary: boolean): MachineMessage => {
  const bytes = Array.isArray(data) ? Buffer.concat(data) : Buffer.from(data as Buffer);
  if (!isBinary) return bytes.toString();
  if (isMatchF0F7(bytes, bytes.at(-2))) return new Uint8Array(bytes);
  return decodeText(bytes.subarray(HEADER));
};

/** Holds the socket to one machine for the host, which gives requests and hears what the machine says. */
export function machineSocket(tell: (message: object) => void): {
  handlers: Record<string, ChildHandler>;
  /** Called before the process ends. */
  leave(): void;
} {
  const service = new SocketService();
  const messages = new MessageStream<MachineMessage>();
  const heartbeatId = randomUUID().replaceAll('-', '').slice(0, 12).match(/../g)!.join(':');

  const createSocket = async ({ url, newHeartBeat }: { url: string; newHeartBeat?: boolean }) => {
    let isOpen = false;
    let silence: NodeJS.Timeout | undefined;
    let heartbeat: NodeJS.Timeout | undefined;
    const watch = () => {
      clearTimeout(silence);
      silence = setTimeout(() => console.warn('=> socket message timeout', url, { newHeartBeat }), SILENCE);
    };
    const listen = (socket: WebSocket) => {
      socket.on('message', (data, isBinary) => {
        watch();
        const message = decode(data, isBinary);
        if (message.length === 0) return;
        tell({ type: 'message', data: message });
        messages.next(message);
      });
      socket.on('error', error => {
        console.error('=> socket error', error);
        if (isOpen) tell({ type: 'error', data: { url } });
      });
      socket.on('close', (code, reason) => {
        clearTimeout(silence);
        clearInterval(heartbeat);
        // A socket that never opened is told by the failed request.
        if (isOpen) tell({ type: 'close', data: service.closedWith ?? { code, reason: reason.toString() } });
      });
    };
    await service.open(url, listen);
    isOpen = true;
    watch();
    if (newHeartBeat) service.setupPingPong();
    else heartbeat = setInterval(() => service.send(heartbeatId), HEARTBEAT);
    tell({ type: 'open', data: true });
  };

  /** A question that isn't answered in time has no answer; that is no failure. */
  const execCmd = async (command: SocketCommand): Promise<unknown> => {
    const { cmd, args, type, timeout = COMMAND_LIMIT, protocol } = command;
    const text = typeof args === 'string' && args ? `${cmd} ${args}` : cmd;
    const { sendCmd, checkResponse, transformResponse } = makeCmd(text, type === 'get' ? 'get' : 'set', protocol);
    const bytes = typeof sendCmd === 'string' ? `${sendCmd}\n` : sendCmd;
    if (type !== 'get') {
      service.send(bytes);
      return command;
    }
    try {
      const answer = messages.first(message => checkResponse(message, cmd), timeout, `get '${cmd}' data timeout.`);
      if (!service.send(bytes)) throw new Error('The socket is not open.');
      return transformResponse(await answer);
    } catch (error) {
      console.error('=> execCmd catch', cmd, error);
      return undefined;
    }
  };

  return {
    handlers: {
      createSocket,
      execCmd: ({ data }: { data: SocketCommand }) => execCmd(data),
      closeSocket: () => service.close(OWN_CLOSE, 'active disconnect'),
    },
    leave: () => service.leave(),
  };
}
