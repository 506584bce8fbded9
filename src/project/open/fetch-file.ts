import { sendHttp } from '@/platform/services/http';

/** A page can't read the answers of other origins: those come through the host. */
export async function fetchFile(url: string, name: string): Promise<File> {
  const { origin } = new URL(url, location.href);
  const isForeign = /^https?:/i.test(url) && origin !== location.origin;
  if (isForeign) {
    const { data } = await sendHttp<Blob>({ url, responseType: 'blob' });
    return new File([data], name);
  }
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${name} can't be fetched (${response.status}).`);
  return new File([await response.blob()], name);
}
