import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname } from 'node:path';
import { HOST_PATHS } from '@/protocol/shell';
import { FRAME_PERMISSIONS, type FrameState, frameStyle } from '@/protocol/shell-page';
import { contentPolicy } from './content-policy';
import { diskInfo } from './files/system';
import { mediaType } from './media-types';
import { pageFile } from './page-table';
import { paths } from './paths';
import { type Exchange, sendFile, sendStatus } from './send-answer';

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

/** What the window's own page downloads: a file, or bytes that have none. */
interface Download {
  name: string;
  file?: string;
  content?: Buffer;
}

function sendDownload({ name, file, content }: Download, request: IncomingMessage, response: ServerResponse) {
  response.setHeader('Cache-Control', 'no-store');
  response.setHeader('Content-Disposition', `attachment; filename*=UTF-8''${encodeURIComponent(name)}`);
  return file ? sendFile(file, request, response) : void response.end(content);
}

export interface ShellPageOptions {
  /** Settles when our browser has its key, without which the views' frames get nothing. */
  hasKey: () => Promise<void>;
  /** What the page shows from the start. */
  frames: () => FrameState[];
}

/**
 * Answers the window's own page. It holds no secret, so it needs no key; the browser asks for it before it has one.
 */
export class ShellPageServer {
  private readonly downloads = new Map<string, Download>();

  constructor(private readonly options: ShellPageOptions) {}

  /** An address, good until it is ended, from which the page downloads a file. */
  offerDownload(download: Download): { url: string; end: () => void } {
    const url = `${HOST_PATHS.download}${randomBytes(24).toString('hex')}`;
    this.downloads.set(url, download);
    return { url, end: () => this.downloads.delete(url) };
  }

  async answer({ pathname, request, response }: Exchange): Promise<void> {
    const offer = this.downloads.get(pathname);
    if (offer) return sendDownload(offer, request, response);
    if (pathname === HOST_PATHS.room) return sendStatus(response, (await hasRoom()) ? 204 : 507);
    const file = pageFile(pathname === '/' ? '/shell/' : pathname);
    if (!file) return sendStatus(response, 404);
    response.setHeader('Content-Type', mediaType(file));
    if (extname(file) !== '.html') return void response.end(await readFile(file));
    response.setHeader('Content-Security-Policy', contentPolicy('shell', ''));
    response.setHeader('Cache-Control', 'no-store');
    const page = await readFile(file, 'utf8');
    await this.options.hasKey();
    response.end(page.replace('<body>', body => body + this.options.frames().map(frameMarkup).join('')));
  }
}
