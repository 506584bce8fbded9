/*
 * Issues signed tokens that end by themselves and runs an MQTT broker that takes them as
 * passwords. Both ways in, WebSocket upgrades on the simulator's server and a TCP server of its
 * own, lead to the same Aedes instance. The broker notes the topics clients subscribe to, and
 * publishing picks from these by their last part, so a sender need not know what stands before it.
 * Closing the simulator closes the broker too.
 */
import { createHmac, randomBytes } from 'node:crypto';
import { createServer, type AddressInfo, type Socket } from 'node:net';
import Aedes, { type AuthenticateError } from 'aedes';
import { createWebSocketStream, WebSocketServer } from 'ws';
import type { ServiceSimulator } from './server';

const BAD_PASSWORD = 4;
const USER = 'loomwork';
const PATH = '/mqtt';

/** Tokens that say themselves when they end. */
export class Tokens {
  /**
   * New for each instance, so tokens do not outlast a restart.
   */
  readonly #key = randomBytes(32);

  create(payload: object, seconds: number): string {
    const exp = Math.floor(Date.now() / 1000) + seconds;
    // `exp` comes after the payload, so a field of that name in it cannot change the end.
    const parts = [
      { alg: 'HS256', typ: 'JWT' },
      { ...payload, exp },
    ];
    const text = parts.map(part => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.');
    return `${text}.${this.#sign(text)}`;
  }

  /** Nothing for one that is not from here or has ended. */
  read(token: string): Record<string, unknown> | undefined {
    const end = token.lastIndexOf('.');
    const text = token.slice(0, end);
    // The signature is compared before anything is parsed, so the JSON below is text that `create`
    // has written.
    if (end < 0 || this.#sign(text) !== token.slice(end + 1)) return undefined;
    const payload = JSON.parse(Buffer.from(text.split('.')[1], 'base64url').toString()) as { exp: number };
    return payload.exp * 1000 > Date.now() ? payload : undefined;
  }

  #sign(text: string): string {
    return createHmac('sha256', this.#key).update(text).digest('base64url');
  }
}

/** Carries live messages: over WebSockets to pages, over TCP to any other client. */
export class MessageBroker {
  /** Seconds for which a password is good. */
  passwordLife = 3600;
  /** How many clients were connected at once, at most. */
  mostClients = 0;

  private readonly broker = new Aedes({
    authenticate: (_, name, password, done) => {
      // The password is checked on connecting; its end does not cut a connection that stands.
      if (name === USER && this.tokens.read(password?.toString() ?? '')) return done(null, true);
      done(
        Object.assign(new Error('Bad username or password'), { returnCode: BAD_PASSWORD }) as AuthenticateError,
        null,
      );
    },
  });
  /** All topics that a client has asked for. */
  private readonly topics = new Set<string>();
  /**
   * Kept for closing, because a TCP server finishes closing only when its last connection has
   * ended.
   */
  private readonly sockets = new Set<Socket>();
  private readonly plain = createServer(socket => {
    // Without a listener for errors, a connection that breaks off would bring down the whole
    // process.
    this.sockets.add(socket.on('close', () => this.sockets.delete(socket)).on('error', () => {}));
    this.broker.handle(socket);
  });

  constructor(
    private readonly simulator: ServiceSimulator,
    private readonly tokens: Tokens,
  ) {
    const webSockets = new WebSocketServer({ noServer: true });
    simulator
      .onUpgrade((request, socket, head) => {
        if (request.url !== PATH) return socket.destroy();
        webSockets.handleUpgrade(request, socket, head, client => {
          this.broker.handle(createWebSocketStream(client).on('error', () => {}));
        });
      })
      .onClose(async () => {
        for (const client of webSockets.clients) client.terminate();
        // Must come before `plain.close`, whose callback would otherwise wait for clients that
        // stay connected.
        for (const socket of this.sockets) socket.destroy();
        if (this.plain.listening) await new Promise(done => this.plain.close(done));
        await new Promise<void>(done => this.broker.close(done));
      });
    this.broker.on('subscribe', subscriptions => subscriptions.forEach(({ topic }) => this.topics.add(topic)));
    this.broker.on('clientReady', () => (this.mostClients = Math.max(this.mostClients, this.clients)));
  }

  get clients(): number {
    return this.broker.connectedClients;
  }

  /** Whether a client follows a topic with this end. */
  isHeard(end: string): boolean {
    return [...this.topics].some(topic => topic.endsWith(`/message/${end}`));
  }

  get options() {
    const url = `${this.simulator.address.replace('http', 'ws')}${PATH}`;
    return { url, userName: USER, password: this.tokens.create({}, this.passwordLife) };
  }

  async listen(port = 0): Promise<string> {
    await new Promise<void>((resolve, reject) => {
      // A port already taken rejects the promise instead of leaving the caller waiting.
      this.plain.once('error', reject).listen(port, '127.0.0.1', resolve);
    });
    return `mqtt://127.0.0.1:${(this.plain.address() as AddressInfo).port}`;
  }

  /** To all who follow a topic with this end, in whichever environment and area. */
  async publish(isWanted: (end: string) => boolean, payload: unknown): Promise<void> {
    // The topic `a/b/message/uid/7` has the end `uid/7`; one without such a part is tested as an
    // empty text.
    const found = [...this.topics].filter(topic => isWanted(/\/message\/(.+)$/.exec(topic)?.[1] ?? ''));
    await Promise.all(found.map(topic => this.send(topic, JSON.stringify(payload))));
  }

  private send(topic: string, payload: string): Promise<void> {
    // Nothing is retained, so a client that subscribes later does not get this packet.
    const packet = { cmd: 'publish', topic, payload, qos: 0, retain: false, dup: false } as const;
    return new Promise((resolve, reject) => this.broker.publish(packet, error => (error ? reject(error) : resolve())));
  }
}
