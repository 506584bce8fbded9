import { createHash } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gunzipSync } from 'node:zlib';
import type { ServiceSettings } from '../../src/protocol/services';

export interface SimulatedRequest {
  method: string;
  path: string;
  query: URLSearchParams;
  headers: IncomingMessage['headers'];
  /** Parsed when it is JSON, unpacked when it came compressed. */
  body: any;
}

/** Gives the payload of a successful answer, a `Reply` or throws a `ServiceFailure`. */
export type Route = (request: SimulatedRequest, params: Record<string, string>) => unknown;

/** An answer outside the usual envelope. */
export class Reply {
  constructor(
    readonly body: string | Uint8Array,
    readonly type = 'application/octet-stream',
    readonly status = 200,
  ) {}
}

export class ServiceFailure extends Error {
  constructor(
    readonly code: number,
    message = 'failed',
  ) {
    super(message);
  }
}

export interface SimulatedPackage {
  version: string;
  content: Uint8Array | string;
  name?: string;
  advice?: number;
  description?: Record<string, string>;
  extra?: Record<string, unknown>;
}

/** A local stand-in for the maker's online services, for tests and development. */
export class ServiceSimulator {
  /** What was asked, oldest first. */
  readonly requests: SimulatedRequest[] = [];
  /** Offered packages by content id. */
  readonly packages = new Map<string, SimulatedPackage>();
  /** Tokens that count as run out. */
  readonly expiredTokens = new Set<string>();

  private readonly routes: { method: string; pattern: RegExp; route: Route }[] = [];
  private readonly server = createServer((request, response) => void this.answer(request, response));

  constructor() {
    this.on(
      'POST',
      '/efficacy/v1/package/version/latest',
      ({ body }) => this.describePackage(body.contentId) ?? { version: '0.0.0', contents: [] },
    );
    this.on('POST', '/efficacy/v1/packages/version/latest', ({ body }) =>
      (body.packages as { id: string }[]).flatMap(({ id }) => {
        const found = this.describePackage(id);
        return found ? [{ id, ...found }] : [];
      }),
    );
    this.on('GET', '/packages/:id', (_, { id }) => {
      const found = this.packages.get(id!);
      if (!found) throw new ServiceFailure(404, 'no such package');
      return new Reply(found.content);
    });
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
    };
  }

  /** `:name` in a path stands for one part of it. */
  on(method: string, path: string, route: Route): this {
    const pattern = new RegExp(`^${path.replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`);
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

  async close(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise(resolve => this.server.close(resolve));
  }

  private describePackage(id: string) {
    const found = this.packages.get(id);
    if (!found) return undefined;
    const { content, name = `${id}.zip`, ...rest } = found;
    const md5 = createHash('md5').update(content).digest('hex');
    return { ...rest, contents: [{ url: `${this.address}/packages/${id}`, md5, name }] };
  }

  private async answer(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const send = (status: number, type: string, body: string | Uint8Array) =>
      response.writeHead(status, { 'content-type': type }).end(body);
    const sendEnvelope = (code: number, data: unknown, msg: string) =>
      send(200, 'application/json', JSON.stringify({ code, data: data ?? null, msg }));
    try {
      const request = await readRequest(incoming);
      this.requests.push(request);
      const token = String(request.headers.utoken ?? '');
      if (this.expiredTokens.has(token)) throw new ServiceFailure(20101, 'login expired');
      for (const { method, pattern, route } of this.routes) {
        const match = method === request.method ? pattern.exec(request.path) : null;
        if (!match) continue;
        const result = await route(request, { ...match.groups });
        if (result instanceof Reply) send(result.status, result.type, result.body);
        else sendEnvelope(0, result, 'ok');
        return;
      }
      send(404, 'application/json', '{}');
    } catch (error) {
      sendEnvelope(error instanceof ServiceFailure ? error.code : 10000, null, (error as Error).message);
    }
  }
}

async function readRequest(incoming: IncomingMessage): Promise<SimulatedRequest> {
  const chunks: Uint8Array[] = [];
  for await (const chunk of incoming) chunks.push(chunk as Uint8Array);
  const raw = Buffer.concat(chunks);
  const text = (incoming.headers['content-encoding'] === 'gzip' ? gunzipSync(raw) : raw).toString('utf8');
  const url = new URL(incoming.url ?? '/', 'http://localhost');
  const isJson = incoming.headers['content-type']?.includes('json') && text !== '';
  return {
    method: incoming.method ?? 'GET',
    path: url.pathname,
    query: url.searchParams,
    headers: incoming.headers,
    body: isJson ? JSON.parse(text) : text,
  };
}
