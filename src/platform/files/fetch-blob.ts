import { sendHttp } from '../services/http';

/** Milliseconds in which nothing comes. */
const LONGEST_SILENCE = 60_000;

/** What lies at an address. A page can't read the answers of other origins: those come through the host. */
export async function fetchBlob(url: string): Promise<Blob> {
  const isForeign = /^https?:/i.test(url) && new URL(url).origin !== location.origin;
  if (isForeign) return (await sendHttp<Blob>({ url, responseType: 'blob', timeout: LONGEST_SILENCE })).data;
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${url.slice(0, 200)} can't be fetched (${response.status}).`);
  return response.blob();
}
