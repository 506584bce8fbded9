import { pageGlobals } from '@/platform/get-bridge';
import { UPLOAD_OBJECT, type StorageConfig, type StoredResource, type UploadRequest } from '@/protocol/services';
import type { SentCopy } from '@/recovery/stored-resources';

/** Lets the host send what the recovery folder has: a project's pictures needn't pass through the page. */
export async function uploadResource(
  config: StorageConfig,
  objectKey: string,
  resource: StoredResource,
): Promise<SentCopy> {
  const rpc = pageGlobals.$rpcClient;
  if (!rpc) throw new Error('Network Error');
  const request: UploadRequest = { id: crypto.randomUUID(), config, objectKey, resource };
  const answer = await rpc.invoke(UPLOAD_OBJECT, request);
  if ('failure' in answer) throw Object.assign(new Error(answer.failure.message), answer.failure);
  return { url: answer.url, ...answer.resource! };
}
