import { fetchBlob } from '@/platform/files/fetch-blob';

export const fetchFile = async (url: string, name: string): Promise<File> => new File([await fetchBlob(url)], name);
