/*
 * Sends an object to one of two kinds of storage and turns the outcome, good or bad, into an
 * answer. `uploadObject` picks the upload function by `ossType`, reads the resource first where
 * the request names one, and runs the upload under a limit of silence that progress reports push
 * back. Meanwhile the function that ends the upload lies in `running` under the request's id,
 * where the cancel functions and the silence limit find it. `uploadObject` takes it out again
 * however the upload ends.
 */
import type { Checkpoint } from 'ali-oss';
import type { StorageConfig, UploadAnswer, UploadRequest } from '@/protocol/services';
import { readResource } from './resource-content';
import { SilenceLimit } from './silence-limit';

type Content = UploadRequest & { data: Uint8Array<ArrayBuffer> };
/** Gives the object's address. `onLife` hears that it goes on, `onAbort` gets the function that ends it. */
type Upload = (request: Content, onLife: () => void, onAbort: (abort: () => void) => void) => Promise<string>;

/** Up to this size an object goes in one request. */
const LARGEST_SINGLE = 1024 ** 2;
/** A storage only counts as alive when a part has arrived, and on a slow line ten objects share the way there. */
const [PART, PARTS_AT_ONCE] = [256 * 1024, 2];

/** A storage on this computer, which is there for tests and development, needs no encryption. */
const isLocal = (host: string) => /^(127\.0\.0\.1|localhost)([:/]|$)/.test(host);
const addressOf = (host: string, ...path: string[]) =>
  `${isLocal(host) ? 'http' : 'https'}://${host}/${encodeURI(path.join('/'))}`;

const uploadToAliyun: Upload = async (request, onLife, onAbort) => {
  const { config, objectKey, data, timeout, contentType } = request;
  const { region, bucket, accessKeyId, accessKeySecret, stsToken, ossHost, host, prefixDir, overwrite } = config;
  const { default: Client } = await import('ali-oss');
  // The spread has to come last: for a local storage its `secure: false` replaces the `true` above
  // it.
  const client = new Client({
    region,
    bucket,
    accessKeyId,
    accessKeySecret,
    stsToken,
    secure: true,
    ...(isLocal(ossHost) && { endpoint: `http://${ossHost}`, secure: false, sldEnable: true }),
  });
  const name = prefixDir + objectKey;
  let checkpoint: Checkpoint | undefined;
  onAbort(() => {
    if (checkpoint) client.abortMultipartUpload(checkpoint.name, checkpoint.uploadId).catch(() => undefined);
  });
  // A view of the same memory. Without offset and length, data that is a slice of a larger buffer
  // would be sent with everything around it.
  const { res } = await client.multipartUpload(name, Buffer.from(data.buffer, data.byteOffset, data.byteLength), {
    ...(timeout && { timeout }),
    ...(contentType && { mime: contentType }),
    headers: { 'x-oss-forbid-overwrite': String(!overwrite) },
    partSize: PART,
    parallel: PARTS_AT_ONCE,
    progress(_fraction, latest) {
      // A report may come without a checkpoint. The last one is kept, because ending the upload
      // takes its name and upload id.
      checkpoint = latest ?? checkpoint;
      onLife();
    },
  });
  if (res.status !== 200) throw new Error(`upload error status ${res.status}`);
  return addressOf(host, name);
};

const uploadToAzure: Upload = async (request, onLife, onAbort) => {
  const { config, objectKey, data, timeout, contentType } = request;
  const { bucket, ossHost, host, prefixDir, stsToken } = config;
  const { BlockBlobClient } = await import('@azure/storage-blob');
  const controller = new AbortController();
  onAbort(() => controller.abort());
  const name = prefixDir + objectKey;
  // The token is the query of the address, with or without its own question mark: `?a=1` and `a=1`
  // both end up as `?a=1`.
  const client = new BlockBlobClient(`${addressOf(ossHost, bucket, name)}?${stsToken.replace(/^\?/, '')}`);
  // An object of 3 MiB is above the single limit and goes as 12 blocks of 256 KiB, two at a time.
  // A `timeout` of 0 or none leaves the controller's signal as the only one that ends it.
  const { errorCode } = await client.uploadData(data, {
    abortSignal: timeout ? AbortSignal.any([controller.signal, AbortSignal.timeout(timeout)]) : controller.signal,
    maxSingleShotSize: LARGEST_SINGLE,
    blockSize: PART,
    concurrency: PARTS_AT_ONCE,
    blobHTTPHeaders: { blobContentType: contentType || 'application/octet-stream' },
    onProgress: onLife,
  });
  if (errorCode) throw new Error(`upload error status ${errorCode}`);
  return addressOf(host, bucket, name);
};

const uploads: Record<StorageConfig['ossType'], Upload> = { 0: uploadToAliyun, 2: uploadToAzure };
const running = new Map<string, () => void>();

/** A storage that says nothing for so long won't any more. */
const LONGEST_SILENCE = 60_000;

/**
 * Settles with whatever comes first, the upload's own end or the silence limit; what comes later
 * has no effect. On silence the upload is aborted and the promise rejected as well, so the caller
 * gets an answer even if the storage's client never settles. Progress after 50 seconds moves the
 * end from 60 to 110 seconds.
 */
function uploadWatched(upload: Upload, request: Content): Promise<string> {
  return new Promise((resolve, reject) => {
    const silence = new SilenceLimit(LONGEST_SILENCE, () => {
      running.get(request.id)?.();
      reject(new Error('The upload has met with a timeout.'));
    });
    const onLife = () => silence.noteSign();
    upload(request, onLife, abort => running.set(request.id, abort))
      .then(resolve, reject)
      .finally(() => silence.end());
  });
}

/** Sends an object to its storage for a page, which couldn't reach it itself. Failures are answers, too. */
export async function uploadObject(request: UploadRequest): Promise<UploadAnswer> {
  const { id, config } = request;
  try {
    const upload = uploads[config.ossType];
    if (!upload) throw new Error(`There is no storage of kind ${config.ossType}.`);
    if (!request.resource) {
      const { data = new Uint8Array() } = request;
      return { url: await uploadWatched(upload, { ...request, data }) };
    }
    const { known } = request.resource;
    const { data, ...resource } = await readResource(request.resource);
    // The page already has an address for this very content, so nothing is sent and the earlier
    // address is given again.
    if (known?.hash === resource.hash) return { url: known.url, resource };
    const { contentType } = resource;
    return { url: await uploadWatched(upload, { ...request, data, contentType }), resource };
  } catch (error) {
    // Only a `code` that is a string goes into the answer; a number is left out.
    const { message, code } = error as Error & { code?: string };
    return { failure: { message, ...(typeof code === 'string' && { code }) } };
  } finally {
    running.delete(id);
  }
}

export const cancelUpload = (id: string): void => running.get(id)?.();

/**
 * The entries stay in the map here: each `uploadObject` removes its own once its upload has
 * settled.
 */
export function cancelUploads(): void {
  for (const abort of running.values()) abort();
}
