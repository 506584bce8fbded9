import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { gunzipSync } from 'node:zlib';
import { merge } from 'lodash-es';
import type { ServiceSettings } from '../../src/protocol/services';
import { checkFault, type Fault, type FaultName, ServiceFaults } from './faults';
import { Packages } from './packages';

export interface SimulatedRequest {
  method: string;
  path: string;
  query: URLSearchParams;
  headers: IncomingMessage['headers'];
  /** Parsed when it is JSON, unpacked when it came compressed; empty when it is no text. */
  body: any;
  /** As it came. Only for the route: the list of requests doesn't keep it. */
  bytes: Uint8Array;
  /** What is to go wrong with it, where the route has to see to that. */
  faults: ReadonlySet<FaultName>;
}

/** Gives the payload of a successful answer, a `Reply` or throws a `ServiceFailure`. */
export type Route = (request: SimulatedRequest, params: Record<string, string>) => unknown;

/** An answer outside the usual envelope. */
export class Reply {
  constructor(
    readonly body: string | Uint8Array,
    readonly type = 'application/octet-stream',
    readonly status = 200,
    readonly headers: Record<string, string> = {},
  ) {}
}

export class ServiceFailure extends Error {
  constructor(
    readonly code: number,
    message = 'failed',
    readonly data: unknown = null,
  ) {
    super(message);
  }
}

/** A local stand-in for the maker's online services, for tests and development. */
export class ServiceSimulator {
  /** What was asked, oldest first. */
  readonly requests: SimulatedRequest[] = [];
  /** Offered packages by content id. */
  readonly packages = new Packages();
  /** Tokens that count as run out. */
  readonly expiredTokens = new Set<string>();

  readonly faults = new ServiceFaults();

  private readonly families: [name: string, paths: string[]][] = [];
  private readonly additions: ((address: string) => Partial<ServiceSettings>)[] = [];
  private readonly endings: (() => Promise<void>)[] = [];
  private readonly routes: { method: string; pattern: RegExp; route: Route }[] = [];
  private readonly server = createServer((request, response) => void this.answer(request, response));

  constructor() {
    this.on('GET', '/faults', () => this.faults.list)
      .on('POST', '/faults', ({ body }) => this.faults.add(checkFault(body as Fault)))
      .on('DELETE', '/faults', ({ query }) => this.faults.clear(query.get('family') ?? undefined));
    this.packages.register(this);
  }

  get address(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** Settings that send an application here. */
  get settings(): ServiceSettings {
    const { address } = this;
    const record = { url: address, commonApi: address, projects: address, supportCenter: address, material: address };
    return {
      environments: { production: record, test: record, test_us: record, dev: record },
      storage: { cn: address, eu: address, us: address, test: address, test_us: address, dev: address },
      userService: { production: address },
      ...merge({}, ...this.additions.map(describe => describe(address))),
    };
  }

  /** Names the paths that go wrong together when a fault is asked for. */
  family(name: string, ...paths: string[]): this {
    this.families.push([name, paths]);
    return this;
  }

  /** More settings by which the application finds a family. */
  offer(describe: (address: string) => Partial<ServiceSettings>): this {
    this.additions.push(describe);
    return this;
  }

  /** `:name` in a path stands for one part of it, `:name*` for all that is left. */
  on(method: string, path: string, route: Route): this {
    const pattern = new RegExp(
      `^${path.replace(/:(\w+)(\*?)/g, (_, name, isRest) => `(?<${name}>${isRest ? '.+' : '[^/]+'})`)}$`,
    );
    this.routes.unshift({ method, pattern, route });
    return this;
  }

  async listen(port = 0): Promise<this> {
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(port, '127.0.0.1', resolve);
    });
    return this;
  }

  /** For a family that also speaks another language on the same port. */
  onUpgrade(listener: (request: IncomingMessage, socket: Duplex, head: Buffer) => void): this {
    this.server.on('upgrade', listener);
    return this;
  }

  /** What a family has to end before the port is free. */
  onClose(end: () => Promise<void>): this {
    this.endings.push(end);
    return this;
  }

  async close(): Promise<void> {
    await Promise.all(this.endings.map(end => end()));
    this.server.closeAllConnections();
    await new Promise(resolve => this.server.close(resolve));
  }

  private async answer(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname } = new URL(incoming.url ?? '/', 'http://localhost');
    const family = this.families.find(([, paths]) => paths.some(path => pathname.startsWith(path)))?.[0];
    const faults = this.faults.next(family, pathname);
    const reply = await this.findReply(incoming, faults);
    const slow = faults.get('slow');
    if (slow) await new Promise(resolve => setTimeout(resolve, slow.delay ?? 3000));
    if (faults.has('stalled')) return;
    if (faults.has('lost')) return void incoming.socket.destroy();
    const body = faults.has('damaged') ? Buffer.from(reply.body).subarray(0, reply.body.length >> 1) : reply.body;
    response.writeHead(reply.status, { 'content-type': reply.type, ...reply.headers }).end(body);
  }

  private async findReply(incoming: IncomingMessage, faults: Map<FaultName, Fault>): Promise<Reply> {
    try {
      const request = await readRequest(incoming, new Set(faults.keys()));
      this.requests.push({ ...request, bytes: new Uint8Array() });
      if (faults.has('failing')) return new Reply('Out of order', 'text/plain', 503);
      const token = String(request.headers.utoken ?? '');
      if (this.expiredTokens.has(token) || faults.has('expired')) throw new ServiceFailure(20101, 'login expired');
      for (const { method, pattern, route } of this.routes) {
        const match = method === request.method ? pattern.exec(request.path) : null;
        if (!match) continue;
        const result = await route(request, { ...match.groups });
        return result instanceof Reply ? result : envelope(0, result, 'ok');
      }
      return new Reply('{}', 'application/json', 404);
    } catch (error) {
      const { code, data } = error instanceof ServiceFailure ? error : { code: 10000, data: null };
      return envelope(code, data, (error as Error).message);
    }
  }
}

const envelope = (code: number, data: unknown, msg: string) =>
  new Reply(JSON.stringify({ code, data: data ?? null, msg }), 'application/json');

async function readRequest(incoming: IncomingMessage, faults: Set<FaultName>): Promise<SimulatedRequest> {
  const chunks: Uint8Array[] = [];
  for await (const chunk of incoming) chunks.push(chunk as Uint8Array);
  const bytes = Buffer.concat(chunks);
  const type = incoming.headers['content-type'] ?? 'text/plain';
  const isText = /json|text|xml|form/.test(type);
  const unpacked = incoming.headers['content-encoding'] === 'gzip' && isText ? gunzipSync(bytes) : bytes;
  const text = isText ? unpacked.toString('utf8') : '';
  const url = new URL(incoming.url ?? '/', 'http://localhost');
  return {
    method: incoming.method ?? 'GET',
    path: url.pathname,
    query: url.searchParams,
    headers: incoming.headers,
    body: type.includes('json') && text !== '' ? JSON.parse(text) : text,
    bytes,
    faults,
  };
}
