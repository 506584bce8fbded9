import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { readFile, realpath } from 'node:fs/promises';
import { type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname, isAbsolute, join, resolve } from 'node:path';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import { CONFIG_ELEMENT, HOST_PATHS, type HostEnvironment, type StorageChange } from '@/protocol/shell';
import { FRAME_PERMISSIONS, type FrameState, frameStyle, SHELL_ORIGIN } from '@/protocol/shell-page';
import { decode, encode } from '@/protocol/shell-codec';
import { contentPolicy } from './content-policy';
import { developerPageFolder, fetchDeveloperPage } from './developer-pages';
import { holds } from './files/data-paths';
import { readFontFacts } from './files/font-facts';
import { writePictureText } from './files/picture-text';
import { openServedFile, whereItLies } from './files/served-file';
import { diskInfo } from './files/system';
import { isOurs } from './files/user-files';
import { HeldAnswer, takeAnswer } from './held-answer';
import { mediaType } from './media-types';
import type { PageSocket } from './open-browser';
import { pageFile } from './page-table';
import { PageLink } from './page-link';
import type { createPageStorage } from './page-storage';
import { paths } from './paths';
import type { RequestServer } from './request-server';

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

export interface PageServerOptions {
  ipc: RequestServer;
  environment: () => HostEnvironment;
  storage: Pick<ReturnType<typeof createPageStorage>, 'version' | 'snapshot' | 'changesSince' | 'apply'>;
  /** Settles when our browser has its key, without which the views' frames get nothing. */
  hasKey: () => Promise<void>;
  /** From where a developer has our pages, if not from the built ones. */
  developerPages: () => Promise<string | undefined>;
  /** What the shell page shows from the start. */
  frames: () => FrameState[];
  /** Whether errors are reported, and with them what the processor did. */
  reportsErrors?: boolean;
}

const equal = (one: string, other: string) =>
  one.length === other.length && timingSafeEqual(Buffer.from(one), Buffer.from(other));

const quote = (text: string) => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');

const frameMarkup = (frame: FrameState) =>
  `<iframe id="${quote(frame.id)}" src="${quote(frame.url)}" allow="${FRAME_PERMISSIONS}" style="${quote(frameStyle(frame))}"></iframe>`;

/** For the databases' own work besides what is written. */
const SPARE_ROOM = 32 * 2 ** 20;
const hasRoom = () =>
  diskInfo(paths.userData).then(
    ({ available }) => available > SPARE_ROOM,
    () => true,
  );

const readBody = async (request: IncomingMessage) => {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return Buffer.concat(chunks);
};

/** What the window's own page downloads: a file, or bytes that have none. */
interface Download {
  name: string;
  file?: string;
  content?: Buffer;
}

/** Serves our pages to our browser alone, and carries what they ask. */
export class PageServer {
  /** Only our browser has this cookie, and it sends it only from our own pages. */
  readonly key = { name: 'loomwork-key', value: randomBytes(24).toString('hex') };

  private readonly views = new Map<string, ServedView>();
  private readonly links = new Set<PageLink>();
  private readonly downloads = new Map<string, Download>();
  private readonly folders = new Set<string>();
  /** Real places of what the user has chosen, and the names by which it was. */
  private readonly chosen = new Set<string>();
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

  /** An address, good until it is ended, from which the window's own page downloads a file. */
  offerDownload(download: Download): { url: string; end: () => void } {
    const url = `${HOST_PATHS.download}${randomBytes(24).toString('hex')}`;
    this.downloads.set(url, download);
    return { url, end: () => this.downloads.delete(url) };
  }

  /** Lets pages load the files below this folder of ours. */
  serveFolder(path: string): void {
    this.folders.add(resolve(path));
  }

  /** Lets pages load this file of the user's, or the files below this folder. */
  async serveChosen(path: string): Promise<void> {
    this.chosen.add(resolve(path));
    const real = await whereItLies(path);
    if (real) this.chosen.add(real);
  }

  /** Tells every page but the one that made the change. */
  tellStorageChange(change: StorageChange, from?: PageLink): void {
    for (const link of this.links) if (link !== from) link.transmit(['storage', change]);
  }

  private async answer(request: IncomingMessage, response: ServerResponse) {
    const { host, pathname, search, searchParams } = this.address(request);
    // Each view has a process of its own. The shell page needs none of that: it keeps the one that the browser began with.
    if (host !== shellHost) response.setHeader('Origin-Agent-Cluster', '?1');
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'same-origin');
    // Recording what the processor does costs some speed.
    if (this.options.reportsErrors) response.setHeader('Document-Policy', 'js-profiling');
    if (host === shellHost) {
      const offer = this.downloads.get(pathname);
      return offer ? this.sendDownload(offer, request, response) : this.answerShell(pathname, response);
    }
    const view = this.views.get(host);
    if (!view || !this.hasKey(request)) return void response.writeHead(403).end();
    if (pathname === HOST_PATHS.sync || pathname === HOST_PATHS.picture) {
      if (request.method !== 'POST' || !this.speaksFor(view, request, searchParams))
        return void response.writeHead(403).end();
      if (pathname === HOST_PATHS.sync) return this.answerSync(view, request, response);
      await writePictureText(searchParams.get('path') ?? '', request.headers['content-type'] ?? '', request);
      return void response.writeHead(204).end();
    }
    if (request.method !== 'GET' && request.method !== 'HEAD') return void response.writeHead(405).end();
    if (pathname.startsWith(HOST_PATHS.answer)) {
      const answer = takeAnswer(pathname.slice(HOST_PATHS.answer.length));
      return answer ? this.sendAnswer(answer, response) : void response.writeHead(404).end();
    }
    for (const kind of ['file', 'fontFacts'] as const)
      if (pathname.startsWith(HOST_PATHS[kind])) return this.answerLocalFile(kind, pathname, request, response);
    const place = await this.options.developerPages();
    const developed = await fetchDeveloperPage(place, pathname + search);
    if (developed) {
      const { type, body } = developed;
      if (type.startsWith('text/html')) return this.sendPage(view, body.toString(), response);
      return void response.setHeader('Content-Type', type).end(body);
    }
    const file = pageFile(pathname, developerPageFolder(place)) ?? pageFile(pathname);
    if (!file) return void response.writeHead(404).end();
    if (extname(file) === '.html') return this.sendPage(view, await readFile(file, 'utf8'), response);
    // A project's address never comes again: what the browser kept under it would lie on the disk for nothing.
    if (view.name === 'project') response.setHeader('Cache-Control', 'no-store');
    else if (pathname.startsWith('/assets/')) response.setHeader('Cache-Control', 'max-age=31536000, immutable');
    return this.sendFile(file, request, response);
  }

  private sendDownload({ name, file, content }: Download, request: IncomingMessage, response: ServerResponse) {
    response.setHeader('Cache-Control', 'no-store');
    response.setHeader('Content-Disposition', `attachment; filename*=UTF-8''${encodeURIComponent(name)}`);
    return file ? this.sendFile(file, request, response) : void response.end(content);
  }

  /** The shell page holds no secret, so it needs no key; the browser asks for it before it has one. */
  private async answerShell(pathname: string, response: ServerResponse) {
    if (pathname === HOST_PATHS.room) return void response.writeHead((await hasRoom()) ? 204 : 507).end();
    const file = pageFile(pathname === '/' ? '/shell/' : pathname);
    if (!file) return void response.writeHead(404).end();
    response.setHeader('Content-Type', mediaType(file));
    if (extname(file) !== '.html') return void response.end(await readFile(file));
    response.setHeader('Content-Security-Policy', contentPolicy('shell', ''));
    response.setHeader('Cache-Control', 'no-store');
    const page = await readFile(file, 'utf8');
    await this.options.hasKey();
    response.end(page.replace('<body>', body => body + this.options.frames().map(frameMarkup).join('')));
  }

  private sendPage(view: ServedView, page: string, response: ServerResponse) {
    const { environment, storage } = this.options;
    const config = {
      viewId: view.id,
      viewName: view.name,
      secret: view.secret,
      environment: environment(),
      storage: storage.snapshot(),
      storageVersion: storage.version(),
    };
    const text = JSON.stringify(config).replaceAll('<', '\\u003c');
    const first = `<script type="application/json" id="${CONFIG_ELEMENT}">${text}</script>${this.bridge}`;
    response.setHeader('Content-Type', 'text/html; charset=utf-8');
    response.setHeader('Cache-Control', 'no-store');
    response.setHeader(
      'Content-Security-Policy',
      contentPolicy(view.id === 'message' ? 'message' : 'view', page + this.bridge),
    );
    response.end(page.replace(/<head[^>]*>/i, head => head + first));
  }

  private async answerLocalFile(
    kind: 'file' | 'fontFacts',
    pathname: string,
    request: IncomingMessage,
    response: ServerResponse,
  ) {
    const asked = decodeURIComponent(pathname.slice(HOST_PATHS[kind].length));
    const path = isAbsolute(asked) ? asked : `/${asked}`;
    const real = await whereItLies(path);
    if (!real || !(this.isChosen(path, real) || (await this.isServed(real)))) return void response.writeHead(404).end();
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
    return this.sendFile(real, request, response);
  }

  private async isServed(path: string) {
    for (const folder of this.folders) if (holds(await realpath(folder).catch(() => folder), path)) return true;
    return false;
  }

  /** The chosen file itself, by whichever of its names, or what really lies in the chosen folder. */
  private isChosen(path: string, real: string) {
    return this.chosen.has(resolve(path)) || [...this.chosen].some(place => holds(place, real));
  }

  private async sendFile(file: string, request: IncomingMessage, response: ServerResponse) {
    const info = await openServedFile(file);
    if (!info) return void response.writeHead(404).end();
    const tag = `"${createHash('sha1').update(`${info.size} ${info.mtimeMs}`).digest('hex')}"`;
    response.setHeader('ETag', tag);
    if (request.headers['if-none-match'] === tag) return void response.writeHead(304).end();
    if (!response.hasHeader('Content-Type')) response.setHeader('Content-Type', mediaType(file));
    // Asked again each time, but with its compiled code kept by the browser.
    if (!response.hasHeader('Cache-Control')) response.setHeader('Cache-Control', 'no-cache');
    response.setHeader('Accept-Ranges', 'bytes');
    const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '');
    const start = range ? Number(range[1]) : 0;
    const end = Math.min(range?.[2] ? Number(range[2]) : Infinity, info.size - 1);
    if (range && start > end) return void response.writeHead(416, { 'Content-Range': `bytes */${info.size}` }).end();
    response.setHeader('Content-Length', end - start + 1);
    if (range) response.writeHead(206, { 'Content-Range': `bytes ${start}-${end}/${info.size}` });
    if (request.method === 'HEAD' || info.size === 0) return void response.end();
    const stream = info.read({ start, end });
    stream.on('error', () => response.destroy());
    response.on('close', () => stream.destroy());
    stream.pipe(response);
  }

  private sendAnswer(answer: HeldAnswer, response: ServerResponse) {
    response.setHeader('Cache-Control', 'no-store');
    response.setHeader('Content-Length', answer.size);
    const stream = answer.stream();
    stream.on('error', () => response.destroy());
    response.on('close', () => {
      stream.destroy();
      answer.drop();
    });
    stream.pipe(response);
  }

  private async answerSync(view: ServedView, request: IncomingMessage, response: ServerResponse) {
    const [channel, args] = decode(await readBody(request)) as [string, unknown[]];
    const context = [...this.links].findLast(link => link.view === view) ?? new PageLink(view);
    let answer: Uint8Array;
    try {
      const result = await this.options.ipc.handleSync(context, channel, args);
      if (result instanceof HeldAnswer) return this.sendAnswer(result, response);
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
