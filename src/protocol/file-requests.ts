import type { ServiceAnswer, ServiceRequest } from './services';

/**
 * What pages ask the host to do with files, images and the system. All paths are absolute.
 * Every operation answers on both channels; on the second one the page stands still until it is done.
 */
export const HOST_OPERATION = 'HOST_OPERATION';
export const HOST_OPERATION_SYNC = 'HOST_OPERATION_SYNC';
/** Steps of a running transfer: its ticket, the loaded and the total number of bytes. */
export const TRANSFER_PROGRESS = 'TRANSFER_PROGRESS';
/** Followed by a request's key: ends that download. */
export const CANCEL_DOWNLOAD = 'cancel-download-';

export const CHANGED_MEANWHILE = 'ECHANGED';

type Bytes = Uint8Array<ArrayBuffer>;
type Content = string | ArrayBuffer | ArrayBufferView;

export interface FileFacts {
  size: number;
  mtimeMs: number;
  ctimeMs: number;
  birthtimeMs: number;
  atimeMs: number;
  mode: number;
  file: boolean;
  directory: boolean;
}

export interface WriteOptions {
  encoding?: string;
  flag?: string;
  mode?: number;
  /** Fails with CHANGED_MEANWHILE when somebody else has written there while this was on its way. */
  keepsNewer?: boolean;
}

export interface PixelSize {
  width: number;
  height: number;
}

export interface TarFacts {
  path: string;
  type: string;
  size: number;
}

export interface DownloadOptions {
  /** Names the transfer to `TRANSFER_PROGRESS` and to `CANCEL_DOWNLOAD`. */
  ticket?: string;
  /** Fetch even when the file exists already. */
  replace?: boolean;
  /** Milliseconds for the whole transfer, 0 for no limit. */
  timeout?: number;
}

export interface HttpRequest {
  url: string;
  method?: string;
  params?: Record<string, unknown>;
  headers?: Record<string, string>;
  /** A plain object goes as JSON. */
  data?: unknown;
  /** Goes as a multipart form in place of `data`. */
  form?: { name: string; content: Content; filename?: string; type?: string }[];
  timeout?: number;
}

export interface HttpAnswer {
  status: number;
  statusText: string;
  headers: Record<string, string>;
  /** Parsed when it is JSON, else text. */
  data: unknown;
}

export interface UploadRequest {
  url: string;
  path: string;
  mode: 'text' | 'stream' | 'formData';
  content?: string;
  headCode?: string;
  tailCode?: string;
  ticket?: string;
}

/** Why a picture was refused that could be read: nobody else should try it. */
export const TOO_LARGE = 'The picture doesn’t fit into memory.';

export interface OptimizeRequest {
  maxArea?: number;
  maxSideLength?: number;
  includeTiffChannels?: string[];
  tiffChannels?: { extraChannelNames: string[]; isHasAlphaChannel: boolean };
}

export interface OptimizedImage {
  meta: Record<string, unknown> & PixelSize & { oWidth: number; oHeight: number; format: string };
  image: Bytes;
  exifData: Record<string, unknown>;
  tiffChannels?: { name: string; data: Bytes }[];
}

export interface AppendedPart {
  size: number;
  margin: number;
}

export interface HostOperations {
  exists(path: string): boolean;
  /** Where links and ".." lead. */
  realPath(path: string): string;
  stat(path: string): FileFacts;
  read(path: string): Bytes;
  readText(path: string, encoding?: string): string;
  readPart(path: string, start: number, length: number): Bytes;
  write(path: string, data: Content, options?: WriteOptions): void;
  /** Adds another file's content without the first and last bytes; fails when that file hasn't the given size. */
  append(path: string, from: string, part: AppendedPart): void;
  rename(from: string, to: string): void;
  copy(from: string, to: string, options?: Pick<WriteOptions, 'keepsNewer'>): void;
  remove(path: string): void;
  unlink(path: string): void;
  ensureFolder(path: string): void;
  emptyFolder(path: string): void;
  list(path: string): string[];
  /** Every file below the folder. */
  listDeep(path: string): { file: string; path: string }[];
  md5(path: string): string;
  combine(files: string[], output: string): void;
  wrap(head: string, path: string, tail: string): void;
  showInFileManager(path: string): void;
  /** Replaces an earlier log package at the path, nothing else. */
  packageLogs(folder: string, logFolder: string, dataName: string, data: Content, options?: WriteOptions): void;

  download(url: string, path: string, options?: DownloadOptions): string;
  /** Only a file with this MD5 comes to stand at the path. */
  downloadVerified(url: string, path: string, md5: string, options?: DownloadOptions): string;
  request(request: HttpRequest): HttpAnswer;
  upload(request: UploadRequest): HttpAnswer;
  /** Failures are answers, too. */
  askService(request: ServiceRequest): ServiceAnswer;

  zip(inputs: { path: string; name?: string }[], output: string, level: number): void;
  unzip(file: string, folder?: string): string;
  unpackTarGz(file: string, folder: string): void;
  packTar(entries: string[], folder: string, output: string): void;
  listTar(path: string): TarFacts[];
  /** Without names every entry is unpacked. */
  unpackTar(file: string, folder: string, names?: string[]): void;

  imageSize(path: string): PixelSize & { format: string };
  savePixels(path: string, pixels: PixelSize & { data: ArrayBufferView }, quality?: number): void;
  copyResized(from: string, to: string, size: PixelSize): void;
  composeImages(
    base: string,
    images: (PixelSize & { image: string | Content; x: number; y: number })[],
    output: string,
    zoom: number,
  ): void;
  zoomImage(image: Content, factor: number): Bytes;
  cropImage(path: string, output: string, area: PixelSize & { x: number; y: number }): void;
  optimizeImage(path: string, options: OptimizeRequest): OptimizedImage;
  optimizeSvg(svg: string): { data: string };

  systemInfo(): { arch: string; cpu: string; memory: number };
  diskInfo(path: string): { available: number; free: number; total: number };
  fontPaths(): string[];
  checkDriver(driver: DriverName): boolean;
  installDriver(driver: DriverName, argument: string): boolean;
  listSerialDevices(): { name: string; errCode: number }[];
}

export type DriverName = 'ch340' | 'gd32' | 'rndis';
