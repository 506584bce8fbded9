/*
 * Packs and unpacks zip and tar archives, loading each library only when it is first needed. Zip
 * entries are checked one by one against the target folder before anything is written, while tar
 * extraction relies on the library and turns its warnings into failures. `unzip` and `unpackTarGz`
 * empty their target first, whereas `unpackTar` adds to what is there. Only `unzip` removes the
 * target again when unpacking fails.
 */
import { createWriteStream } from 'node:fs';
import { mkdir, rm, stat } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { TarFacts } from '@/protocol/file-requests';
import { holds } from './data-paths';
import { exists } from './exists';
import { emptyFolder, remove } from './folders';

/** Packs files under their names and folders with their contents at the archive's root. */
export const zip = async (inputs: { path: string; name?: string }[], output: string, level: number): Promise<void> => {
  const { default: archiver } = await import('archiver');
  // This comes before the old output is removed: an input that doesn't exist fails here and leaves
  // the former archive in place.
  const kinds = await Promise.all(
    inputs.map(async input => ({ ...input, folder: (await stat(input.path)).isDirectory() })),
  );
  await rm(output, { force: true });
  await mkdir(dirname(output), { recursive: true });
  const archive = archiver('zip', { zlib: { level } });
  // Warnings count as failures too, since the library would otherwise skip a file it can't find
  // and finish without it.
  const failure = new Promise<never>((_, reject) => {
    archive.on('error', reject);
    archive.on('warning', reject);
  });
  for (const { path, name, folder } of kinds) {
    // The archive itself may grow inside the folder.
    if (folder) archive.directory(path, name ?? false, entry => resolve(path, entry.name) !== resolve(output) && entry);
    else archive.file(path, { name: name ?? basename(path) });
  }
  // The output must be read while the archive is being finalized, or a large one would stall on
  // full buffers.
  const written = pipeline(archive, createWriteStream(output));
  try {
    await Promise.race([Promise.all([archive.finalize(), written]), failure]);
  } catch (error) {
    archive.abort();
    // The file is removed only after its stream has settled, so that nothing still writes to it.
    await written.catch(() => {});
    await rm(output, { force: true });
    throw error;
  }
};

/** The place of an entry below the folder; an entry that points elsewhere is refused. */
const placeOf = (folder: string, entry: string) => {
  // Backslashes count as separators on every platform, so `..\x` is judged like `../x`.
  const place = resolve(folder, entry.replaceAll('\\', '/'));
  // The separator at the end matters: without it `/out2/a` would pass as lying below `/out`. A
  // root such as `/` already ends with one.
  if (place !== folder && !place.startsWith(folder.endsWith(sep) ? folder : folder + sep)) {
    throw new Error(`The entry "${entry}" leaves its folder.`);
  }
  return place;
};

/**
 * Writes over files of the same name and leaves others alone. Entries written before a failure
 * stay; `unzip` cleans up after them.
 */
export const decompress = async (file: string, folder: string): Promise<void> => {
  const { default: yauzl } = await import('yauzl');
  const target = resolve(folder);
  console.log('decompress', file);
  try {
    // Entries are read one at a time, and the archive stays open until the `finally` below closes
    // it, also after a failure.
    const archive = await yauzl.openPromise(file, { lazyEntries: true, autoClose: false });
    try {
      for await (const entry of archive.eachEntry()) {
        const place = placeOf(target, entry.fileName);
        console.log(`Extracting ${entry.fileName}`);
        // In a zip, a name with a slash at its end stands for a folder.
        if (entry.fileName.endsWith('/')) {
          await mkdir(place, { recursive: true });
          continue;
        }
        // An archive need not list a folder before the files in it.
        await mkdir(dirname(place), { recursive: true });
        await pipeline(await archive.openReadStreamPromise(entry), createWriteStream(place));
      }
    } finally {
      archive.close();
    }
    console.log('Decompress complete!');
  } catch (error) {
    const message = `Failed to decompress ${file}: ${error instanceof Error ? error.message : String(error)}`;
    console.error(message);
    throw new Error(message);
  }
};

/** Unpacks into a folder named after the archive, emptied first. */
export const unzip = async (file: string, folder: string = dirname(file)): Promise<string> => {
  if (!(await exists(file))) throw new Error('input file not exists.');
  const target = join(folder, basename(file, extname(file)).toLowerCase());
  // This must come before the folder is emptied, which would delete the archive. For example,
  // `x/in/in.zip` unpacked into `x` has the target `x/in`.
  if (holds(resolve(target), resolve(file))) throw new Error(`"${file}" lies in the folder that it would replace.`);
  await emptyFolder(target);
  try {
    await decompress(file, target);
  } catch (error) {
    // A part of the contents could be taken for the whole.
    await remove(target);
    throw error;
  }
  return target;
};

const onwarn = (code: string, message: string | Error) => {
  if (code === 'TAR_ENTRY_INFO') console.log(`[INFO] ${message}`);
  else console.warn(message);
};

/**
 * The codes after which an entry, or the whole archive, did not arrive. Other warnings are only
 * logged.
 */
const FAILURES = new Set(['TAR_ENTRY_ERROR', 'TAR_BAD_ARCHIVE', 'TAR_ABORT']);

/** A failure while unpacking counts as one: the library only warns of it and goes on. */
const extractTar = async (file: string, cwd: string, filter?: (path: string) => boolean): Promise<void> => {
  const { x } = await import('tar');
  let failure: string | Error | undefined;
  const listen = (code: string, message: string | Error) => {
    onwarn(code, message);
    // The first failure is kept, as later ones may just follow from it.
    if (FAILURES.has(code)) failure ??= message;
  };
  await x({ file, cwd, filter, onwarn: listen });
  if (failure) throw failure instanceof Error ? failure : new Error(failure);
};

/**
 * Empties the folder first. After a failure, whatever was unpacked so far stays there.
 */
export const unpackTarGz = async (file: string, folder: string): Promise<void> => {
  if (!(await exists(file))) throw new Error('input file not exists.');
  await emptyFolder(folder);
  try {
    await extractTar(file, folder);
    console.log('解压完成');
  } catch (error) {
    console.error('解压出错: ', error);
    throw error;
  }
};

/**
 * The entries are relative to `folder`, and are stored under those names.
 */
export const packTar = async (entries: string[], folder: string, output: string): Promise<void> => {
  const { c } = await import('tar');
  console.log(`Creating tar package at ${output}`);
  await mkdir(dirname(output), { recursive: true });
  await c({ file: output, cwd: folder, onwarn }, entries);
};

export const listTar = async (path: string): Promise<TarFacts[]> => {
  const { t } = await import('tar');
  const found: TarFacts[] = [];
  await t({ file: path, onwarn, onReadEntry: ({ path, type, size }) => found.push({ path, type, size }) });
  return found;
};

/**
 * Without `names` everything is unpacked; an empty list unpacks nothing. A name must equal the
 * entry's path in the archive exactly.
 */
export const unpackTar = async (file: string, folder: string, names?: string[]): Promise<void> => {
  await mkdir(folder, { recursive: true });
  const wanted = names && new Set(names);
  await extractTar(file, folder, path => !wanted || wanted.has(path));
};
