import { execFile } from 'node:child_process';
import { mkdir, open, readFile, readdir, realpath, stat, unlink } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { TRANSFER_PROGRESS, type HostOperations } from '@/protocol/file-requests';
import { sendServiceRequest } from '../online/service-requests';
import { paths } from '../paths';
import type { RequestContext } from '../request-server';
import { windowsPrograms } from '../system-programs';
import { listTar, packTar, unpackTar, unpackTarGz, unzip, zip } from './archives';
import { dataPath } from './data-paths';
import { download, type Progress } from './download';
import { checkDriver, installDriver, listSerialDevices } from './drivers';
import { exists } from './exists';
import { calculateMd5 } from './file-hash';
import { copy, emptyFolder, keepName, listDeep, remove } from './folders';
import { combineFiles, wrapFile } from './gcode-files';
import { request } from './http-client';
import { composeImages, copyResized, cropImage, imageSize, savePixels, zoomImage } from './images';
import { packageLogs } from './log-package';
import { optimizeImage } from './optimize-image';
import { optimizeSvg } from './optimize-svg';
import { renameWhenFree } from './rename-when-free';
import { diskInfo, systemInfo } from './system';
import { fontPaths } from './system-fonts';
import { cancellable, cancelTransfer } from './transfers';
import { downloadVerified } from './verified-download';
import { upload } from './upload-file';
import { append, write } from './write-file';

type Operations = {
  [Name in keyof HostOperations]: (
    ...args: Parameters<HostOperations[Name]>
  ) => ReturnType<HostOperations[Name]> | Promise<ReturnType<HostOperations[Name]>>;
};

const asBytes = (buffer: Buffer) => new Uint8Array(buffer.buffer as ArrayBuffer, buffer.byteOffset, buffer.byteLength);

/** Tells the asking page how a transfer goes, at most 20 times a second and once at its end. */
const reporter = (context: RequestContext, ticket: string | undefined) => {
  let next = 0;
  return (loaded: number, total: number) => {
    const now = performance.now();
    if (!ticket || (now < next && loaded !== total)) return;
    next = now + 50;
    context.send(TRANSFER_PROGRESS, ticket, loaded, total);
  };
};

/** Nobody could end a transfer any more whose page has gone. */
const whileOpen = <T>(context: RequestContext, ticket: string | undefined, transfer: Promise<T>): Promise<T> => {
  if (ticket) context.onGone(() => cancelTransfer(ticket));
  return transfer;
};

const showInFileManager = (path: string) =>
  new Promise<void>((resolve, reject) => {
    const [command, args] =
      process.platform === 'win32'
        ? [windowsPrograms.explorer, [path.replaceAll('/', '\\')]]
        : [process.platform === 'darwin' ? 'open' : 'xdg-open', [path]];
    // Explorer ends with code 1 even when it has opened the folder.
    execFile(command, args, error => (error && process.platform !== 'win32' ? reject(error) : resolve()));
  });

/** What pages may ask for, by name; the asking page hears how a transfer goes. */
export const operationsFor = (context: RequestContext): Operations => ({
  exists,
  realPath: path => realpath(path).catch(() => resolve(path)),
  stat: async path => {
    const status = await stat(path);
    const { size, mtimeMs, ctimeMs, birthtimeMs, atimeMs, mode } = status;
    const kind = { file: status.isFile(), directory: status.isDirectory() };
    return { size, mtimeMs, ctimeMs, birthtimeMs, atimeMs, mode, ...kind };
  },
  read: async path => asBytes(await readFile(path)),
  readText: (path, encoding = 'utf8') => readFile(path, encoding as BufferEncoding),
  readPart: async (path, start, length) => {
    const file = await open(path);
    try {
      const part = Buffer.allocUnsafe(length);
      let size = 0;
      // A drive that has trouble gives less than it was asked for, and only nothing means the end.
      for (let read = -1; read !== 0 && size < length; size += read)
        read = (await file.read(part, size, length - size, start + size)).bytesRead;
      return asBytes(part.subarray(0, size));
    } finally {
      await file.close();
    }
  },
  write: async (path, ...content) => {
    await write(path, ...content);
    await keepName(path);
  },
  append,
  rename: async (from, to) => {
    await mkdir(dirname(to), { recursive: true });
    await renameWhenFree(from, to);
  },
  copy: async (from, to, options) => {
    await copy(from, to, options);
    await keepName(to);
  },
  remove,
  unlink,
  ensureFolder: async path => void (await mkdir(path, { recursive: true })),
  emptyFolder,
  list: path => readdir(path),
  listDeep,
  md5: calculateMd5,
  combine: combineFiles,
  wrap: wrapFile,
  showInFileManager,
  packageLogs,

  download: (url, path, { ticket, replace, timeout } = {}) => {
    const report = reporter(context, ticket);
    const onProgress = (_: number, { loaded, total }: Progress) => report(loaded, total);
    const settings = { replace, redirects: replace ? 5 : 0, timeout, onProgress };
    const transfer = cancellable(ticket, signal => download(url, path, { ...settings, signal }));
    return whileOpen(context, ticket, transfer);
  },
  downloadVerified: (url, path, md5, { ticket, timeout } = {}) => {
    const report = reporter(context, ticket);
    const onProgress = (_: number, { loaded, total }: Progress) => report(loaded, total);
    const transfer = cancellable(ticket, signal =>
      downloadVerified({ url, path, md5 }, { timeout, signal, onProgress }),
    );
    return whileOpen(context, ticket, transfer);
  },
  request,
  upload: options => {
    const { ticket } = options;
    const transfer = cancellable(ticket, signal => upload(options, reporter(context, ticket), signal));
    return whileOpen(context, ticket, transfer);
  },
  askService: request => sendServiceRequest(request),

  zip,
  unzip,
  unpackTarGz,
  packTar,
  listTar,
  unpackTar,

  imageSize,
  savePixels,
  copyResized,
  composeImages,
  zoomImage: async (image, factor) => asBytes(await zoomImage(image, factor)),
  cropImage,
  optimizeImage,
  optimizeSvg,

  systemInfo,
  diskInfo,
  fontPaths: () => fontPaths(),
  checkDriver,
  installDriver: (driver, argument) => installDriver(driver, argument, [paths.buildResources, dataPath('driver')]),
  listSerialDevices,
});
