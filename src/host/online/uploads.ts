import type { Checkpoint } from 'ali-oss';
import type { StorageConfig, UploadAnswer, UploadRequest } from '@/protocol/services';

type Report = (percent: number) => void;
type Upload = (request: UploadRequest, report: Report, onAbort: (abort: () => void) => void) => Promise<string>;

/** Up to this size an object goes in one request. */
const LARGEST_SINGLE = 1024 ** 2;

/** A storage on this computer, which is there for tests and development, needs no encryption. */
const isLocal = (host: string) => /^(127\.0\.0\.1|localhost)([:/]|$)/.test(host);
const addressOf = (host: string, ...path: string[]) =>
  `${isLocal(host) ? 'http' : 'https'}://${host}/${encodeURI(path.join('/'))}`;
const toPercent = (fraction: number) => Math.floor(fraction * 100);

const uploadToAliyun: Upload = async (request, report, onAbort) => {
  const { config, objectKey, data, timeout, contentType, contentDisposition, contentEncoding } = request;
  const { region, bucket, accessKeyId, accessKeySecret, stsToken, ossHost, host, prefixDir, overwrite } = config;
  const { default: Client } = await import('ali-oss');
  const client = new Client({
    ...{ region, bucket, accessKeyId, accessKeySecret, stsToken, secure: true },
    ...(isLocal(ossHost) && { endpoint: `http://${ossHost}`, secure: false, sldEnable: true }),
  });
  const name = prefixDir + objectKey;
  let checkpoint: Checkpoint | undefined;
  onAbort(() => {
    if (checkpoint) client.abortMultipartUpload(checkpoint.name, checkpoint.uploadId).catch(() => undefined);
  });
  const { res } = await client.multipartUpload(name, Buffer.from(data.buffer, data.byteOffset, data.byteLength), {
    ...(timeout && { timeout }),
    ...(contentType && { mime: contentType }),
    headers: {
      ...(contentDisposition && { 'Content-Disposition': contentDisposition }),
      ...(contentEncoding && { 'Content-Encoding': contentEncoding }),
      'x-oss-forbid-overwrite': String(!overwrite),
    },
    progress(fraction, latest) {
      checkpoint = latest ?? checkpoint;
      report(toPercent(fraction));
    },
  });
  if (res.status !== 200) throw new Error(`upload error status ${res.status}`);
  return addressOf(host, name);
};

const uploadToAzure: Upload = async (request, report, onAbort) => {
  const { config, objectKey, data, timeout, contentType, contentDisposition, contentEncoding } = request;
  const { bucket, ossHost, host, prefixDir, stsToken } = config;
  const { BlockBlobClient } = await import('@azure/storage-blob');
  const controller = new AbortController();
  onAbort(() => controller.abort());
  const name = prefixDir + objectKey;
  const client = new BlockBlobClient(`${addressOf(ossHost, bucket, name)}?${stsToken.replace(/^\?/, '')}`);
  const { errorCode } = await client.uploadData(data, {
    abortSignal: timeout ? AbortSignal.any([controller.signal, AbortSignal.timeout(timeout)]) : controller.signal,
    maxSingleShotSize: LARGEST_SINGLE,
    blobHTTPHeaders: {
      blobContentType: contentType || 'application/octet-stream',
      blobContentDisposition: contentDisposition,
      blobContentEncoding: contentEncoding,
    },
    onProgress: ({ loadedBytes }) => report(data.length ? toPercent(loadedBytes / data.length) : 0),
  });
  if (errorCode) throw new Error(`upload error status ${errorCode}`);
  return addressOf(host, bucket, name);
};

const uploads: Record<StorageConfig['ossType'], Upload> = { 0: uploadToAliyun, 2: uploadToAzure };
const running = new Map<string, () => void>();

/** Sends an object to its storage for a page, which couldn't reach it itself. Failures are answers, too. */
export async function uploadObject(request: UploadRequest, report: Report): Promise<UploadAnswer> {
  const { id, config } = request;
  try {
    const upload = uploads[config.ossType];
    if (!upload) throw new Error(`There is no storage of kind ${config.ossType}.`);
    return { url: await upload(request, report, abort => running.set(id, abort)) };
  } catch (error) {
    const { message, code } = error as Error & { code?: string };
    return { failure: { message, ...(typeof code === 'string' && { code }) } };
  } finally {
    running.delete(id);
  }
}

export const cancelUpload = (id: string): void => running.get(id)?.();

export function cancelUploads(): void {
  for (const abort of running.values()) abort();
}
