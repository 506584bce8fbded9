import { appDataPath, fileHelper, makeFilePath } from '@/platform/bridge';

const KEPT_FOR = 60_000;

/** A dropped file has no path that another page could read: it gets the address of a copy, for a minute. */
export async function handOverFile(file: File): Promise<string> {
  const name = `temp/dropped_${crypto.randomUUID()}.kvx`;
  await fileHelper.exactWriteFile(name, await file.arrayBuffer());
  setTimeout(() => void fileHelper.removeFile(name), KEPT_FOR);
  return makeFilePath(`${appDataPath}/${name}`);
}
