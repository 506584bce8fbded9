import { logger } from '../logger';

/** The JSON text of a payload, compressed as the cloud services take it. */
export async function gzipJson(payload: unknown): Promise<Uint8Array<ArrayBuffer>> {
  console.debug('[云存储]：请求体数据 GZIP 压缩前数据：', payload);
  let text: string;
  try {
    text = JSON.stringify(payload);
  } catch (error) {
    logger.error('=> cloud-storage', {
      code: -1,
      message: 'Failed to convert data to JSON string',
      data: { error, method: 'handleGzipRequestData' },
    });
    throw error;
  }
  const stream = new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(stream).arrayBuffer());
}
