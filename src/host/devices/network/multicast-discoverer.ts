import { createSocket, type Socket } from 'node:dgram';
import { isIP } from '@/protocol/device-address';

const GREETING_GROUP = '224.0.1.77';
const GREETING_PORT = 20_000;

/** What a machine says of itself when it is greeted; often only where it is. */
export interface GreetingAnswer {
  ip: string;
  name?: string | number;
  version?: string;
}

/** Some machines answer with a table in plain text: the address stands in its third column, behind a colon. */
const addressIn = (text: string): string => {
  const parts = text.split('  ');
  return parts.length > 1 && parts.slice(0, 3).every(Boolean) ? (parts[2]?.split(':')[1] ?? text) : text;
};

/**
 * Anyone in the network may send anything: nothing counts but a real address and, from there itself, name and version. By
 * whatever else they say, others would decide which package a machine gets and by which ways it is reached from now on.
 */
export const readAnswer = (text: string, sender?: string): GreetingAnswer | undefined => {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    value = text;
  }
  const answer =
    typeof value === 'string' ? { ip: addressIn(value).trim() } : (value as Record<string, unknown> | null);
  const { ip, name, version } = answer ?? {};
  if (!isIP(ip)) return undefined;
  if (ip !== sender || typeof version !== 'string') return { ip };
  return { ip, version, name: typeof name === 'string' || typeof name === 'number' ? name : '' };
};

/** The most answers that a search takes; no workshop has more machines. */
const MOST_ANSWERS = 500;

/** Lets each answer pass once. */
export const onlyNew = (hear: (answer: GreetingAnswer) => void) => {
  const seen = new Set<string>();
  return (answer: GreetingAnswer | undefined): void => {
    if (!answer || seen.size >= MOST_ANSWERS) return;
    const key = `${answer.ip} ${String(answer.version)}`;
    if (seen.has(key)) return;
    seen.add(key);
    hear(answer);
  };
};

const bind = (address: string, port: number): Promise<Socket> =>
  new Promise((resolve, reject) => {
    const socket = createSocket('udp4');
    socket.once('error', error => {
      socket.close();
      reject(error);
    });
    socket.bind({ address, port, exclusive: true }, () => resolve(socket));
  });

/** Greets all machines of the network that an address belongs to, and hears who answers. */
export class MulticastDiscoverer {
  private constructor(
    private readonly socket: Socket,
    private readonly address: string,
  ) {}

  /** When another program has the usual port, machines are told another one. */
  static async open(address: string, hear: (text: string, sender: string) => void): Promise<MulticastDiscoverer> {
    const socket = await bind(address, GREETING_PORT).catch(() => bind(address, 0));
    socket.removeAllListeners('error').on('error', error => console.error('=> udp error', error));
    socket.on('message', (message, { address }) => hear(message.toString(), address));
    socket.setMulticastInterface(address);
    return new MulticastDiscoverer(socket, address);
  }

  sayHi(): void {
    const { port } = this.socket.address();
    this.send(JSON.stringify({ ip: this.address, port, requestId: Date.now() }));
  }

  /** For machines that understand nothing but an address. */
  sayHiPlainly(): void {
    this.send(this.address);
  }

  close(): void {
    this.socket.close();
  }

  private send(text: string): void {
    this.socket.send(text, GREETING_PORT, GREETING_GROUP, error => error && console.error('=> udp error', error));
  }
}
