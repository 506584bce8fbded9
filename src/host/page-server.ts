import { randomBytes, timingSafeEqual } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { readFile, realpath } from 'node:fs/promises';
import { type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname, isAbsolute, join } from 'node:path';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import {
  CONFIG_ELEMENT,
  HOST_PATHS,
  type HostEnvironment,
  type StorageChange,
  type ViewConfig,
} from '@/protocol/shell';
import { SHELL_ORIGIN } from '@/protocol/shell-page';
import { decode, encode } from '@/protocol/shell-codec';
import { contentPolicy } from './content-policy';
import { developerPageFolder, fetchDeveloperPage } from './developer-pages';
import { holds } from './files/data-paths';
import { readFontFacts } from './files/font-facts';
import { writePictureText } from './files/picture-text';
import { whereItLies } from './files/served-file';
import { isOurs } from './files/user-files';
import { HeldAnswer, takeAnswer } from './held-answer';
import { mediaType } from './media-types';
import type { PageSocket } from './open-browser';
import { pageFile } from './page-table';
import { PageLink } from './page-link';
import type { createPageStorage } from './page-storage';
import { paths } from './paths';
import type { RequestServer } from './request-server';
import { type Exchange, sendFile, sendHeldAnswer, sendStatus } from './send-answer';
import { ServedPlaces } from './served-places';
import { type ShellPageOptions, ShellPageServer } from './shell-page-server';

const shellHost = new URL(SHELL_ORIGIN).hostname;

/** A view as the server knows it: the pages of its origin speak for it. */
export interface ServedView {
  id: string;
  name: string;
  host: string;
  secret: string;
  /** Called with each page of the view that connects; pages inside frames of the view's page are left out. */
  connected(link: PageLink): void;
}

export interface PageServerOptions extends ShellPageOptions {
  ipc: RequestServer;
  environment: () => HostEnvironment;
  storage: Pick<ReturnType<typeof createPageStorage>, 'version' | 'snapshot' | 'changesSince' | 'apply'>;
  /** From where a developer has our pages, if not from the built ones. */
  developerPages: () => Promise<string | undefined>;
  /** Whether errors are reported, and with them what the processor did. */
  reportsErrors?: boolean;
}

const equal = (one: string, other: string) =>
  one.length === other.length && timingSafeEqual(Buffer.from(one), Buffer.from(other));

const readBody = async (request: IncomingMessage) => {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return Buffer.concat(chunks);
};

/** Serves our pages to our browser alone, and carries what they ask. */
export class PageServer {
  /** Only our browser has this cookie, and it sends it only from our own pages. */
  readonly key = { name: 'loomwork-key', value: randomBytes(24).toString('hex') };

  /** The files that pages may load. */
  readonly places = new ServedPlaces();
  readonly shellPage: ShellPageServer;
  private readonly views = new Map<string, ServedView>();
  private readonly links = new Set<PageLink>();
  /** Part of every page, so that no page waits for it. */
  private readonly bridge = `<script>${readFileSync(join(paths.dist, 'bridge.js'), 'utf8')
    .replace(/\n\/\/# source.*/, '')
    .replaceAll('</script', '<\\/script')}</script>`;
  private readonly server: Server;
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 2 ** 31 - 1, perMessageDeflate: false });

  constructor(
    socket: PageSocket,
    private readonly options: PageServerOptions,
  ) {
    this.shellPage = new ShellPageServer(options);
    this.server = socket.server;
    this.server.on('upgrade', (request, connection, head) => this.upgrade(request, connection, head));
    socket.answerWith((request, response) => {
      this.answer(request, response).catch(error => {
        console.error('=> page server error', error);
        if (!response.headersSent) response.writeHead(500);
        response.end();
      });
    });
  }

  close(): void {
    for (const link of this.links) link.close();
    this.server.close();
    this.server.closeAllConnections();
  }

  addView(view: Omit<ServedView, 'secret'>): ServedView {
    const served: ServedView = { ...view, secret: randomBytes(24).toString('hex') };
    this.views.set(view.host, served);
    return served;
  }

  removeView(view: ServedView): void {
    // A view that was created again under the same id keeps its place.
    if (this.views.get(view.host) === view) this.views.delete(view.host);
  }

  /** Tells every page but the one that made the change. */
  tellStorageChange(change: StorageChange, from?: PageLink): void {
    for (const link of this.links) if (link !== from) link.transmit(['storage', change]);
  }

  private async answer(request: IncomingMessage, response: ServerResponse) {
    const { host, ...address } = this.address(request);
    const exchange: Exchange = { ...address, request, response };
    // Each view has a process of its own. The shell page needs none of that: it keeps the one that the browser began with.
    if (host !== shellHost) response.setHeader('Origin-Agent-Cluster', '?1');
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'same-origin');
    // Recording what the processor does costs some speed.
    if (this.options.reportsErrors) response.setHeader('Document-Policy', 'js-profiling');
    if (host === shellHost) return this.shellPage.answer(exchange);
    const view = this.views.get(host);
    if (!view || !this.hasKey(request)) return sendStatus(response, 403);
    return this.answerView(view, exchange);
  }

  private async answerView(view: ServedView, exchange: Exchange) {
    const { pathname, request, response } = exchange;
    if (pathname === HOST_PATHS.sync || pathname === HOST_PATHS.picture) return this.answerPost(view, exchange);
    if (request.method !== 'GET' && request.method !== 'HEAD') return sendStatus(response, 405);
    if (pathname.startsWith(HOST_PATHS.answer)) {
      const answer = takeAnswer(pathname.slice(HOST_PATHS.answer.length));
      return answer ? sendHeldAnswer(answer, response) : sendStatus(response, 404);
    }
    for (const kind of ['file', 'fontFacts'] as const)
      if (pathname.startsWith(HOST_PATHS[kind])) return this.answerLocalFile(kind, exchange);
    return this.answerPage(view, exchange);
  }

  private async answerPost(view: ServedView, { pathname, searchParams, request, response }: Exchange) {
    if (request.method !== 'POST' || !this.speaksFor(view, request, searchParams)) return sendStatus(response, 403);
    if (pathname === HOST_PATHS.sync) return this.answerSync(view, request, response);
    await writePictureText(searchParams.get('path') ?? '', request.headers['content-type'] ?? '', request);
    return sendStatus(response, 204);
  }

  /** A page of ours, or a file that belongs to it: a developer's own one, or the built one. */
  private async answerPage(view: ServedView, { pathname, search, request, response }: Exchange) {
    const place = await this.options.developerPages();
    const developed = await fetchDeveloperPage(place, pathname + search);
    if (developed) {
      const { type, body } = developed;
      if (type.startsWith('text/html')) return this.sendPage(view, body.toString(), response);
      return void response.setHeader('Content-Type', type).end(body);
    }
    const file = pageFile(pathname, developerPageFolder(place)) ?? pageFile(pathname);
    if (!file) return sendStatus(response, 404);
    if (extname(file) === '.html') return this.sendPage(view, await readFile(file, 'utf8'), response);
    // A project's address never comes again: what the browser kept under it would lie on the disk for nothing.
    if (view.name === 'project') response.setHeader('Cache-Control', 'no-store');
    else if (pathname.startsWith('/assets/')) response.setHeader('Cache-Control', 'max-age=31536000, immutable');
    return sendFile(file, request, response);
  }

  private sendPage(view: ServedView, page: string, response: ServerResponse) {
    const { environment, storage } = this.options;
    const config: ViewConfig = {
      viewId: view.id,
      viewName: view.name,
      secret: view.secret,
      environment: environment(),
      storage: storage.snapshot(),
      storageVersion: storage.version(),
    };
    const text = JSON.stringify(config).replaceAll('<', '\\u003c');
    const first = `<script type="application/json" id="${CONFIG_ELEMENT}">${text}</script>${this.bridge}`;
    const policy = contentPolicy(view.id === 'message' ? 'message' : 'view', page + this.bridge);
    response.setHeader('Content-Type', 'text/html; charset=utf-8');
    response.setHeader('Cache-Control', 'no-store');
    response.setHeader('Content-Security-Policy', policy);
    response.end(page.replace(/<head[^>]*>/i, head => head + first));
  }

  private async answerLocalFile(kind: 'file' | 'fontFacts', { pathname, request, response }: Exchange) {
    const asked = decodeURIComponent(pathname.slice(HOST_PATHS[kind].length));
    const path = isAbsolute(asked) ? asked : `/${asked}`;
    const real = await whereItLies(path);
    if (!real || !(await this.places.hold(path, real))) return sendStatus(response, 404);
    // A local file is content, never a page of ours: no script in it runs with our origin.
    response.setHeader(
      'Content-Security-Policy',
      "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
    );
    // It lies on this disk already: with all fonts and pictures, copies would fill hundreds of megabytes.
    response.setHeader('Cache-Control', 'no-store');
    const facts = kind === 'fontFacts' && isOurs(real) && (await readFontFacts(real));
    if (facts) return void response.setHeader('Content-Type', 'application/octet-stream').end(facts);
    // Only packages of machine models are code for our pages.
    const isPackage = holds(await realpath(paths.userExtensions).catch(() => paths.userExtensions), real);
    if (!isPackage && mediaType(real).startsWith('text/javascript')) response.setHeader('Content-Type', 'text/plain');
    return sendFile(real, request, response);
  }

  private async answerSync(view: ServedView, request: IncomingMessage, response: ServerResponse) {
    const [channel, args] = decode(await readBody(request)) as [string, unknown[]];
    const context = [...this.links].findLast(link => link.view === view) ?? new PageLink(view);
    let answer: Uint8Array;
    try {
      const result = await this.options.ipc.handleSync(context, channel, args);
      if (result instanceof HeldAnswer) return sendHeldAnswer(result, response);
      answer = encode(['result', result]);
    } catch (error) {
      answer = encode(['error', error instanceof Error ? error : new Error(String(error))]);
    }
    response.setHeader('Cache-Control', 'no-store');
    response.end(answer);
  }

  private upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
    const { host, pathname, searchParams } = this.address(request);
    const view = this.views.get(host);
    if (
      !view ||
      pathname !== HOST_PATHS.socket ||
      !this.hasKey(request) ||
      !this.speaksFor(view, request, searchParams)
    ) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    this.sockets.handleUpgrade(request, socket, head, webSocket => {
      const link = new PageLink(view, webSocket, this.options.ipc, change => {
        this.options.storage.apply(change);
        this.tellStorageChange(change, link);
      });
      this.links.add(link);
      for (const change of this.options.storage.changesSince(Number(searchParams.get('storage'))))
        link.transmit(['storage', change, true]);
      link.onGone(() => this.links.delete(link));
      if (!searchParams.get('inner')) view.connected(link);
    });
  }

  private address(request: IncomingMessage) {
    // A port or anything else behind the name is none of our addresses.
    const { host = '' } = request.headers;
    const { pathname, search, searchParams } = new URL(`http://page${request.url ?? '/'}`);
    return { host, pathname, search, searchParams };
  }

  private hasKey({ headers }: IncomingMessage) {
    const { name, value } = this.key;
    const cookies = (headers.cookie ?? '').split(/; */);
    return cookies.some(cookie => cookie.startsWith(`${name}=`) && equal(cookie.slice(name.length + 1), value));
  }

  private speaksFor(view: ServedView, { headers }: IncomingMessage, query: URLSearchParams) {
    return headers.origin === `http://${view.host}` && equal(query.get('secret') ?? '', view.secret);
  }
}
