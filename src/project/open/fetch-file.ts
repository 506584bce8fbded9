import { fetchBlob } from '@/platform/files/fetch-blob';

/** Nothing came from an address, or a refusal. */
export class SilentAddress extends Error {}

export const fetchFile = async (url: string, name: string): Promise<File> => {
  const content = await fetchBlob(url).catch((cause: unknown) => {
    throw new SilentAddress(url.slice(0, 200), { cause });
  });
  return new File([content], name);
};
