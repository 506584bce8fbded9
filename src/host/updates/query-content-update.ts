import type { ContentQuery, ContentUpdate } from '@/protocol/content-updates';

const PATIENCE = 30_000;

/** Asks for a newer version of a package. */
export const queryContentUpdate = async (query: ContentQuery): Promise<ContentUpdate> => {
  const { url, contentId, version: contentVersion, extraFilter = [] } = query;
  const deviceId = 'deviceId' in query ? query.deviceId : 'test_ext';
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ domain: 'kvx', region: 'en', contentId, extraFilter, deviceId, contentVersion }),
    signal: AbortSignal.timeout(PATIENCE),
  });
  if (!response.ok) throw new Error(`The update service answers ${response.status}.`);
  const { code, data, msg } = (await response.json()) as { code: number; data?: ContentUpdate['data']; msg?: string };
  if (code !== 0) throw new Error(`The update service answers ${code}: ${msg}`);
  return { shouldUpdate: Array.isArray(data?.contents) && data.contents.length > 0, data: data ?? {} };
};
