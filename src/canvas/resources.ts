export { blobToDataURL } from './model/image-routines';

/** The bytes behind an address; an answer that tells of a failure is one. */
export async function fetchArrayBuffer(url: string): Promise<ArrayBuffer> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${url} could not be read (${response.status})`);
  return response.arrayBuffer();
}

export async function fetchBytes(url: string): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await fetchArrayBuffer(url));
}
