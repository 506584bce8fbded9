import { sendHttp, TransportError } from '@/platform/services/http';

const LONGEST_WAIT = 60_000;
/** A project may have hundreds of pictures: nobody waits a minute for each of them. */
const NEXT_WAIT = 5000;
/** Storages that have let somebody wait in vain, and not answered since. */
const silent = new Set<string>();

/** A storage on this computer, which is there for tests and development, needs no encryption. */
const isObjectAddress = (url: string) => {
  const { protocol, hostname } = new URL(url);
  return protocol === 'https:' || ['127.0.0.1', 'localhost'].includes(hostname);
};

/** What lies in the object storage. A page can't read other origins: it comes through the host. */
async function fetchObject(url: string): Promise<Blob> {
  if (!isObjectAddress(url)) throw new Error(`"${url.slice(0, 100)}" is no address of a storage.`);
  const { host } = new URL(url);
  const timeout = silent.has(host) ? NEXT_WAIT : LONGEST_WAIT;
  try {
    const { data } = await sendHttp<Blob>({ url, responseType: 'blob', timeout });
    silent.delete(host);
    return data;
  } catch (error) {
    if (error instanceof TransportError && error.code === 'ECONNABORTED') silent.add(host);
    throw error;
  }
}

/** Some objects are JSON texts that hold the text once more. */
export async function fetchJsonObject<Content = unknown>(url: string): Promise<Content> {
  const content: unknown = JSON.parse(await (await fetchObject(url)).text());
  return (typeof content === 'string' ? JSON.parse(content) : content) as Content;
}

/** As a data URL. */
export async function remoteUrlToBase64(url: string): Promise<string> {
  const blob = await fetchObject(url);
  if (!/^(text\/plain|application\/json)/.test(blob.type)) return toDataUrl(blob);
  // Its data URL was no plain one and lies there as it was.
  const { base64 } = JSON.parse(await blob.text()) as { base64?: string };
  if (!base64) throw new Error('The storage has no picture there.');
  return base64;
}

export function toDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('The picture can’t be read.'));
    reader.readAsDataURL(blob);
  });
}
