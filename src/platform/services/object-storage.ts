import {
  CANCEL_UPLOAD,
  UPLOAD_OBJECT,
  type SentResource,
  type StorageConfig,
  type StoredResource,
  type UploadRequest,
} from '@/protocol/services';
import { createPromiseHandler } from '../async';
import { pageGlobals } from '../get-bridge';
import { getKVXStorage } from './environment';
import { sendHttp } from './http';
import { noticeLogout } from './request';

/** A user's token, or what `getPassByKey` gives to those who aren't signed in. */
export type Pass = { utoken: string } | { authToken: string };

export interface UploadOptions {
  /** Milliseconds. */
  timeout?: number;
  signal?: AbortSignal;
}

const LONGEST_WAIT = 60_000;
const REFUSAL = 'auth error';

/** Access to the object storage of this name, for a short time. */
export async function openStorage(name: string, pass: Pass): Promise<StorageConfig> {
  const url = `${getKVXStorage()}/v1/storage/config`;
  const request = { url, params: { name }, headers: { ...pass }, timeout: LONGEST_WAIT };
  const { data: answer } = await sendHttp(request);
  noticeLogout(answer, request);
  if (answer?.code !== 0) throw Object.assign(new Error(REFUSAL), { code: answer?.code as unknown });
  const { ossConfig, ...access } = answer.data;
  return { ...access, ...ossConfig };
}

export async function getPassByKey(appKey: string): Promise<Pass> {
  const url = `${getKVXStorage()}/v1/storage/token`;
  const { data: answer } = await sendHttp({ url, method: 'post', data: { appKey }, timeout: LONGEST_WAIT });
  if (answer?.code !== 0) throw new Error(REFUSAL);
  return { authToken: answer.data.token };
}

/** The host speaks to either kind of storage. */
async function upload(request: Omit<UploadRequest, 'id'>, signal?: AbortSignal) {
  const rpc = pageGlobals.$rpcClient;
  if (!rpc) throw new Error('Network Error');
  signal?.throwIfAborted();
  const id = crypto.randomUUID();
  const cancelled = createPromiseHandler<never>();
  const cancel = () => {
    void rpc.invoke(CANCEL_UPLOAD, id);
    cancelled.reject(signal!.reason);
  };
  signal?.addEventListener('abort', cancel);
  try {
    const answer = await Promise.race([rpc.invoke(UPLOAD_OBJECT, { ...request, id }), cancelled.promise]);
    if ('failure' in answer) throw Object.assign(new Error(answer.failure.message), answer.failure);
    return answer;
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}

/** Gives the object's address. */
export async function uploadFile(
  config: StorageConfig,
  objectKey: string,
  file: Blob,
  { timeout, signal }: UploadOptions = {},
): Promise<string> {
  const data = new Uint8Array(await file.arrayBuffer());
  return (await upload({ config, objectKey, data, contentType: file.type, timeout }, signal)).url;
}

/** Sends what the recovery folder has: a project's pictures needn't pass through the page. */
export async function uploadResource(
  config: StorageConfig,
  objectKey: string,
  resource: StoredResource,
): Promise<SentResource & { url: string }> {
  const { url, resource: sent } = await upload({ config, objectKey, resource });
  return { url, ...sent! };
}
