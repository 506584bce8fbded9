/*
 * Packs and unpacks archives through the host, after turning the caller's paths into the ones the
 * host gets. Some methods resolve their paths with `dataPath`, others let an `isAbsolute` flag
 * decide, and a few pass them on untouched, so check each method before handing it a path.
 * Failures reach the caller, except in `createTarFile`, which only logs them.
 */
import type { FileHelper } from '../file-types';
import { host, hostNow } from '../host-operations';
import { log } from '../logger';
import { absolute, dataPath } from '../paths';

const finishZip = (output: string): true => {
  log.info('archive finish');
  log.info('文件夹压缩完成', output);
  return true;
};

export const archives = {
  zipDir: async (folder, output) => {
    await host.zip([{ path: dataPath(folder) }], dataPath(output), 4);
    return finishZip(output);
  },
  zipFiles: async (files, output, isAbsolute = false) => {
    const inputs = files.map(file => ({ path: absolute(file, isAbsolute) }));
    await host.zip(inputs, absolute(output, isAbsolute), 4);
    return finishZip(output);
  },
  zipFile: async (input, output = 'output.zip') => {
    if (!(await host.exists(input))) throw new Error('input dir not exists.');
    // The input is used as given, while the output is resolved by `dataPath`; the resolved path is
    // returned.
    const target = dataPath(output);
    await host.zip([{ path: input }], target, 7);
    log.info('Compress complete!');
    return target;
  },
  unzipFile: (file, folder) => host.unzip(file, folder),
  unzipGzToDir: async (file, folder) => {
    await host.unpackTarGz(file, folder);
    return true;
  },
  createTarFile: (entries, folder, output) => {
    try {
      hostNow.packTar(entries, dataPath(folder), dataPath(output));
    } catch (error) {
      log.error('tar package', error);
    }
  },
  listTarFile: async (path, isAbsolute = true) => host.listTar(absolute(path, isAbsolute)),
  extractTarFile: async (file, folder, isAbsolute = true, filter) => {
    const archive = absolute(file, isAbsolute);
    // Without a filter `names` stays undefined and the archive isn't listed. A filter that accepts
    // nothing gives an empty array instead.
    const names =
      filter && (await host.listTar(archive)).filter(entry => filter(entry.path, entry)).map(({ path }) => path);
    await host.unpackTar(archive, absolute(folder, isAbsolute), names);
  },
} satisfies Partial<FileHelper>;
