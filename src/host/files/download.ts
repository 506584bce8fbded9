import { createWriteStream } from 'node:fs';
import { mkdir, rm, stat } from 'node:fs/promises';
import { get as getHttp, type IncomingMessage } from 'node:http';
import { get as getHttps } from 'node:https';
import { dirname } from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { renameWhenFree } from './rename-when-free';

export interface Progress {
  loaded: number;
  total: number;
}

export interface DownloadSettings {
  onProgress?: (fraction: number, progress: Progress) => void;
  signal?: AbortSignal;
  /** Milliseconds for the whole transfer, 0 for no limit. */
  timeout?: number;
  /** Fetch even when the file exists. */
  replace?: boolean;
  redirects?: number;
  /** Milliseconds in which nothing may arrive, also before the first byte. */
  idleLimit?: number;
  /** Which addresses a redirect may lead to; all when absent. */
  accepts?: (url: string) => boolean;
}

const IDLE_LIMIT = 5 * 60 * 1000;
/** Nothing that we fetch is as large. What goes on has no end, and would fill the disk. */
const LARGEST = 2 * 1024 ** 3;

type Way = Required<Pick<DownloadSettings, 'redirects' | 'idleLimit' | 'accepts'>>;

const open = (url: string, signal: AbortSignal, way: Way): Promise<IncomingMessage> =>
  new Promise((resolve, reject) => {
    if (!way.accepts(url)) return reject(new Error(`Nothing is fetched from ${url}`));
    const get = new URL(url).protocol === 'https:' ? getHttps : getHttp;
    const request = get(url, { signal, headers: { 'accept-encoding': 'identity' } }, response => {
      const { statusCode = 0, statusMessage, headers } = response;
      if (statusCode === 200) return resolve(response);
      response.resume();
      const moved = headers.location && statusCode >= 300 && statusCode < 400 && way.redirects > 0;
      const rest = { ...way, redirects: way.redirects - 1 };
      const follow = async () => open(new URL(headers.location!, url).href, signal, rest);
      if (moved) follow().then(resolve, reject);
      else reject(new Error(statusMessage || String(statusCode)));
    });
    request.on('error', reject);
  });

/** A transfer, and whoever follows it. */
interface Transfer {
  listeners: Set<NonNullable<DownloadSettings['onProgress']>>;
  abort: AbortController;
}

interface Running extends Transfer {
  url: string;
  promise: Promise<string>;
  waiting: number;
}

/** Downloads by destination: a second request for the same file joins the first. */
const running = new Map<string, Running>();

const transfer = async (url: string, path: string, { listeners, abort }: Transfer, way: Way): Promise<string> => {
  const part = `${path}.part`;
  await mkdir(dirname(path), { recursive: true });
  console.log('start download file', url);
  const idle = setTimeout(() => abort.abort(new Error('请求超时')), way.idleLimit);
  try {
    const response = await open(url, abort.signal, way);
    const total = Number(response.headers['content-length']) || 0;
    let loaded = 0;
    const count = new Transform({
      transform(chunk: Buffer, _encoding, done) {
        loaded += chunk.length;
        if (loaded > LARGEST) return done(new Error('The file is too large.'));
        idle.refresh();
        listeners.forEach(listener => listener(total ? loaded / total : 0, { loaded, total }));
        done(null, chunk);
      },
    });
    await pipeline(response, count, createWriteStream(part, { flush: true }), { signal: abort.signal });
    if (total && loaded !== total) throw new Error(`Only ${loaded} of ${total} bytes arrived.`);
    await renameWhenFree(part, path);
    console.log('end download file', url);
    return path;
  } catch (error) {
    await rm(part, { force: true });
    const cause = abort.signal.aborted ? abort.signal.reason : error;
    console.error('文件下载失败', url, cause);
    throw cause;
  } finally {
    clearTimeout(idle);
  }
};

const start = (url: string, path: string, way: Way): Running => {
  const begun: Transfer = { listeners: new Set(), abort: new AbortController() };
  const promise = transfer(url, path, begun, way).finally(() => {
    if (running.get(path) === task) running.delete(path);
  });
  promise.catch(() => {});
  const task: Running = { ...begun, url, promise, waiting: 0 };
  running.set(path, task);
  return task;
};

/** Until the transfer has ended, or this caller doesn't wait any more. It goes on for others who still do. */
const waitFor = async (task: Running, path: string, settings: DownloadSettings): Promise<string> => {
  const { onProgress, signal, timeout = 0 } = settings;
  let timer: NodeJS.Timeout | undefined;
  let cancel = () => {};
  const left = new Promise<never>((_, reject) => {
    const leave = (text: string) => reject(new Error(`${text} ${path} ${task.url}`));
    cancel = () => leave('Download cancelled');
    if (timeout > 0) timer = setTimeout(() => leave('Download timeout'), timeout);
    if (signal?.aborted) cancel();
    signal?.addEventListener('abort', cancel);
  });
  if (onProgress) task.listeners.add(onProgress);
  task.waiting++;
  try {
    return await Promise.race([task.promise, left]);
  } catch (error) {
    if (task.waiting === 1) {
      task.abort.abort(error);
      await task.promise.catch(() => {});
    }
    throw error;
  } finally {
    task.waiting--;
    if (onProgress) task.listeners.delete(onProgress);
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  }
};

const isThere = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  );

/** Brings a file here. It appears at its path only when it is whole; a file that exists is taken as it is. */
export const download = async (url: string, path: string, settings: DownloadSettings = {}): Promise<string> => {
  const { replace = false, redirects = 0, idleLimit = IDLE_LIMIT, accepts = () => true } = settings;
  const known = running.get(path);
  if (known && (known.url !== url || known.abort.signal.aborted)) {
    await known.promise.catch(() => {});
    return download(url, path, settings);
  }
  if (!known && !replace && (await isThere(path))) return path;
  const task = running.get(path) ?? start(url, path, { redirects, idleLimit, accepts });
  return waitFor(task, path, settings);
};
