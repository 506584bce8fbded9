/*
 * Stores objects sent over HTTP and hands them back under the same path. A client first asks for a
 * configuration, which brings a new key, then writes below `/oss/` or `/azure/` with that key. A
 * whole body goes straight to the data folder, while the pieces of a larger upload wait in memory
 * until a closing request lists them.
 */
import { createHash, randomBytes } from 'node:crypto';
import sharp from 'sharp';
import type { Accounts } from './account';
import type { DataFolder } from './data-folder';
import { Reply, ServiceFailure, type ServiceSimulator, type SimulatedRequest } from './server';

const StorageKind = { Aliyun: 0, Azure: 2 } as const;

const etagOf = (bytes: Uint8Array) => `"${createHash('md5').update(bytes).digest('hex').toUpperCase()}"`;
const xml = (name: string, content: string, status = 200) =>
  new Reply(`<?xml version="1.0" encoding="UTF-8"?><${name}>${content}</${name}>`, 'application/xml', status);

/** Stored objects, which are written in the protocols of two kinds of storages and read by their address. */
export class ObjectStorage {
  /** Which kind each configuration names. */
  readonly kinds: Record<string, number> = {
    'kvx-cloud-storage': StorageKind.Aliyun,
    'kvx-storage': StorageKind.Azure,
    'kvx-material-rc': StorageKind.Aliyun,
    stability: StorageKind.Aliyun,
  };
  /**
   * Only passed on in the configuration. Whether an existing object refuses a write depends on the
   * header that `isForbidden` reads.
   */
  overwrite = true;
  /**
   * Keys from both the token and the configuration route; either write protocol accepts them. They
   * live in memory, so none outlasts this object.
   */
  readonly #keys = new Set<string>();
  /**
   * Unfinished uploads. Below `/oss/` the outer key is the upload id and the inner one the part
   * number; below `/azure/` they are the object's path and the block id.
   */
  readonly #parts = new Map<string, Map<string, Uint8Array>>();

  constructor(
    private readonly simulator: ServiceSimulator,
    private readonly data: DataFolder,
    accounts: Accounts,
  ) {
    simulator
      .family('storage', '/v1/storage/', '/oss/', '/azure/')
      .on('GET', '/v1/storage/config', request => {
        // A key from the token route is enough. Otherwise `userOf` decides, and as its result
        // isn't used, it can refuse only by throwing.
        if (!this.#keys.has(String(request.headers.authtoken))) accounts.userOf(request);
        return this.describe(request.query.get('name') ?? '');
      })
      .on('POST', '/v1/storage/token', ({ body }) => {
        if (!body.appKey) throw new ServiceFailure(10003, 'no application key');
        return { token: this.issueKey() };
      })
      .on('PUT', '/oss/:name*', request => this.putAliyun(request))
      .on('POST', '/oss/:name*', request => this.postAliyun(request))
      .on('DELETE', '/oss/:name*', ({ query }) => {
        // An unknown upload id gets the same 204, so giving up twice does no harm.
        this.#parts.delete(query.get('uploadId') ?? '');
        return new Reply('', 'application/xml', 204);
      })
      .on('PUT', '/azure/:name*', request => this.putAzure(request));
    // Both protocols share one reader. HEAD takes the same way as GET, and Node leaves the body
    // out of the answer.
    for (const path of ['/oss/:name*', '/azure/:name*'])
      for (const method of ['GET', 'HEAD']) simulator.on(method, path, request => this.read(request));
  }

  /** Whether an address leads to an object, without asking for it. */
  holds(address: string): boolean {
    return this.data.readObject(decodeURI(new URL(address).pathname)) !== undefined;
  }

  private issueKey(): string {
    const key = randomBytes(16).toString('hex');
    this.#keys.add(key);
    return key;
  }

  private describe(name: string) {
    const ossType = this.kinds[name];
    if (ossType === undefined) throw new ServiceFailure(10003, 'no such configuration');
    const server = this.simulator.address.replace('http://', '');
    const isAliyun = ossType === StorageKind.Aliyun;
    const bucket = isAliyun ? 'oss' : 'azure';
    // The key comes back by a different way for each kind: as the `x-oss-security-token` header
    // for Aliyun, as the `sig` part of the query for Azure. That is why `stsToken` is either the
    // bare key or a piece of query text.
    const key = this.issueKey();
    return {
      accessKeyId: key,
      accessKeySecret: randomBytes(16).toString('hex'),
      stsToken: isAliyun ? key : `sv=2024-11-04&sig=${key}`,
      host: isAliyun ? `${server}/${bucket}` : server,
      ossConfig: {
        ossType,
        region: 'oss-local',
        bucket,
        prefixDir: `${name}/`,
        ossHost: server,
        overwrite: this.overwrite,
      },
    };
  }

  private putAliyun(request: SimulatedRequest): Reply {
    const { path, query, headers, bytes } = request;
    if (!this.isAllowed(request)) return xml('Error', '<Code>AccessDenied</Code><Message>no access</Message>', 403);
    // Parts skip the overwrite check, since `postAliyun` made it when the upload was opened.
    const parts = this.#parts.get(query.get('uploadId') ?? '');
    if (parts) parts.set(query.get('partNumber')!, bytes);
    else if (this.isForbidden(request)) return alreadyThere();
    else this.data.writeObject(path, bytes, headers['content-type'] ?? 'application/octet-stream');
    return new Reply('', 'application/xml', 200, { etag: etagOf(bytes) });
  }

  private postAliyun(request: SimulatedRequest): Reply {
    const { path, query, headers, body } = request;
    if (!this.isAllowed(request)) return xml('Error', '<Code>AccessDenied</Code><Message>no access</Message>', 403);
    const name = decodeURIComponent(path.slice('/oss/'.length));
    if (query.has('uploads')) {
      if (this.isForbidden(request)) return alreadyThere();
      const id = randomBytes(8).toString('hex');
      // The content type comes with the opening request but is needed at the end, so it waits
      // among the parts. Its name `type` can't clash with the digits by which parts are picked.
      this.#parts.set(id, new Map([['type', Buffer.from(headers['content-type'] ?? 'application/octet-stream')]]));
      return xml('InitiateMultipartUploadResult', `<Bucket>oss</Bucket><Key>${name}</Key><UploadId>${id}</UploadId>`);
    }
    const id = query.get('uploadId') ?? '';
    const parts = this.#parts.get(id);
    if (!parts) return xml('Error', '<Code>NoSuchUpload</Code><Message>no such upload</Message>', 404);
    // The closing request sets the order, not the arrival: if part 2 came first and the list says
    // 1, 2, part 1 still leads.
    const numbers = [...String(body).matchAll(/<PartNumber>(\d+)</g)].map(([, number]) => number);
    const whole = Buffer.concat(numbers.map(number => parts.get(number)!));
    this.data.writeObject(path, whole, Buffer.from(parts.get('type')!).toString());
    this.#parts.delete(id);
    const answer = xml('CompleteMultipartUploadResult', `<Bucket>oss</Bucket><Key>${name}</Key>`);
    // Each `Reply` built without headers gets an object of its own, so the etag doesn't show up in
    // other answers.
    answer.headers.etag = etagOf(whole);
    return answer;
  }

  private putAzure(request: SimulatedRequest): Reply {
    const { path, query, headers, bytes, body } = request;
    if (!this.#keys.has(query.get('sig') ?? '')) return xml('Error', '<Code>AuthenticationFailed</Code>', 403);
    // A new map is stored only once a block arrives, so a plain write leaves nothing waiting.
    const blocks = this.#parts.get(path) ?? new Map<string, Uint8Array>();
    const type = headers['x-ms-blob-content-type']?.toString() ?? 'application/octet-stream';
    if (query.get('comp') === 'block') this.#parts.set(path, blocks.set(query.get('blockid')!, bytes));
    else if (query.get('comp') === 'blocklist') {
      // Blocks are joined in the order of this list, whichever came first.
      const ids = [...String(body).matchAll(/<(?:Latest|Uncommitted)>([^<]+)</g)].map(([, id]) => id);
      this.data.writeObject(path, Buffer.concat(ids.map(id => blocks.get(id)!)), type);
      this.#parts.delete(path);
    } else this.data.writeObject(path, bytes, type);
    const time = new Date().toUTCString();
    return new Reply('', 'application/xml', 201, { etag: etagOf(bytes), 'last-modified': time });
  }

  private isAllowed({ headers }: SimulatedRequest): boolean {
    return this.#keys.has(String(headers['x-oss-security-token']));
  }

  private isForbidden({ path, headers }: SimulatedRequest): boolean {
    return headers['x-oss-forbid-overwrite'] === 'true' && this.data.readObject(path) !== undefined;
  }

  /** With `x-oss-process` a picture is resized and stored anew, as the pages' lists ask for it. */
  private async read({ path, query }: SimulatedRequest): Promise<Reply> {
    const found = this.data.readObject(path);
    if (!found) return xml('Error', '<Code>NoSuchKey</Code><Message>no such object</Message>', 404);
    const headers = { 'access-control-allow-origin': '*' };
    const process = query.get('x-oss-process');
    if (!process?.startsWith('image/')) return new Reply(found.bytes, found.type, 200, headers);
    // For `image/resize,m_fill,w_200/format,webp` the width is 200 and the height undefined, which
    // lets sharp work out the missing side from the picture's ratio. A size of 0 counts as missing
    // too.
    const size = (name: string) => Number(new RegExp(`[,/]${name}_(\\d+)`).exec(process)?.[1]) || undefined;
    const format = /format,(webp|png|jpg)/.exec(process)?.[1];
    let image = sharp(found.bytes);
    if (size('w') || size('h')) {
      const fit = /m_(fill|fixed)/.exec(process)?.[1];
      // The words differ in meaning: `fill` in the request crops, while sharp's `fill` stretches.
      // A picture of 200 by 100 asked for at 50 by 50 becomes 50 by 50 cropped with `m_fill`, 50
      // by 50 squeezed with `m_fixed`, and 50 by 25 otherwise.
      image = image.resize(size('w'), size('h'), {
        fit: fit === 'fill' ? 'cover' : fit === 'fixed' ? 'fill' : 'inside',
      });
    }
    if (format) image = image.toFormat(format as 'webp');
    return new Reply(await image.toBuffer(), format ? `image/${format}` : found.type, 200, headers);
  }
}

const alreadyThere = () => xml('Error', '<Code>FileAlreadyExists</Code><Message>already there</Message>', 409);
