import { fetchBlob } from './fetch-blob';

/** Fetching a data address takes ten times as long. */
export function decodeBase64(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let i = 0; i < bytes.length; i++) bytes[i] = binary.charCodeAt(i);
  return bytes;
}

/** The bytes of a data address as a file. */
export function base64ToFile(dataUrl: string, name: string): File {
  const comma = dataUrl.indexOf(',');
  const head = dataUrl.slice(0, comma);
  const body = dataUrl.slice(comma + 1);
  // As in all addresses, a "%" without two digits behind it stands for itself.
  const text = body.includes('%') ? decodeURIComponent(body.replaceAll(/%(?![\da-f]{2})/gi, '%25')) : body;
  const content = head.endsWith(';base64') ? decodeBase64(text) : text;
  return new File([content], name, { type: /^data:([^;,]*)/.exec(head)?.[1] ?? '' });
}

/** The picture at any address as a file: data addresses need nobody to be asked. */
export async function addressToFile(address: string, name: string): Promise<File> {
  if (address.startsWith('data:')) return base64ToFile(address, name);
  const blob = await fetchBlob(address);
  return new File([blob], name, { type: blob.type });
}

/** Fetches an address, data addresses included, and makes a file of it. */
export async function generatorUrlToFile(url: string): Promise<File> {
  const blob = await fetchBlob(url);
  const extension = /\.(\w+)(?:[?#]|$)/.exec(url)?.[1] ?? 'png';
  // Some servers also name the letters' code, which no extension may hold.
  const [given] = blob.type.split(';');
  const type = given.startsWith('image/') ? given.trim().replace('+xml', '') : `image/${extension}`;
  return new File([blob], `imageName.${type.slice('image/'.length)}`, { type });
}
