export async function fetchArrayBuffer(url: string): Promise<ArrayBuffer> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`The data could not be read (${response.status})`);
  return response.arrayBuffer();
}

export async function fetchBytes(url: string): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await fetchArrayBuffer(url));
}

export async function blobToDataURL(blob: Blob): Promise<string> {
  if ('toBase64' in Uint8Array.prototype)
    return bytesToDataURL(new Uint8Array(await blob.arrayBuffer()), blob.type || undefined);
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

/** Encodes the bytes that the array shows, not the whole buffer behind it. */
export async function bytesToDataURL(
  bytes: Uint8Array<ArrayBuffer> & { toBase64?(): string },
  type = 'application/octet-stream',
): Promise<string> {
  // Much quicker for large pictures, where the browser knows it.
  if (bytes.toBase64) return `data:${type};base64,${bytes.toBase64()}`;
  return blobToDataURL(new Blob([bytes], { type }));
}
