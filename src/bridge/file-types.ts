/** The file side of the bridge: "relative" paths begin in the data folder. */

export type JsonValue = any;
export type Bytes = Uint8Array<ArrayBuffer>;
/** What can be written to a file from a page. */
export type FileContent = string | ArrayBuffer | ArrayBufferView;
export type WriteSettings = string | { encoding?: string; flag?: string; mode?: number };

export interface FileStatus {
  size: number;
  mtimeMs: number;
  ctimeMs: number;
  birthtimeMs: number;
  atimeMs: number;
  mtime: Date;
  ctime: Date;
  birthtime: Date;
  atime: Date;
  mode: number;
  isFile(): boolean;
  isDirectory(): boolean;
}

/** Direct file operations on absolute paths. */
export interface PageFileSystem {
  emptyDirSync(path: string): void;
  readdirSync(path: string): string[];
  ensureDir(path: string): Promise<void>;
  copyFile(from: string, to: string): Promise<void>;
  copy(from: string, to: string): Promise<void>;
  readJSON(path: string): Promise<JsonValue>;
  writeJSON(path: string, value: JsonValue, options?: { spaces?: number }): Promise<void>;
  unlinkSync(path: string): void;
  ensureDirSync(path: string): void;
  unlink(path: string): Promise<void>;
  stat(path: string): Promise<FileStatus>;
  writeFileSync(path: string, data: FileContent, options?: WriteSettings): void;
  removeSync(path: string): void;
  readFileSync(path: string): Bytes;
  readFileSync(path: string, encoding: string | { encoding: string }): string;
  isExists(path: string): boolean;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface DialogOptions {
  title?: string;
  defaultPath?: string;
  buttonLabel?: string;
  filters?: FileFilter[];
  properties?: string[];
  message?: string;
  /** Save dialogs only: the file whose content the chosen one is to have. */
  contentFile?: string;
  [key: string]: unknown;
}

export interface SaveOptions {
  /** Ask for a target even when the given path exists. */
  saveAs?: boolean;
  /** Options of the save dialog. */
  save?: DialogOptions;
  write?: WriteSettings;
  /** Fail with CHANGED_MEANWHILE when somebody else writes into the given path at the same time. */
  keepsNewer?: boolean;
}

export interface ImageSize {
  width: number;
  height: number;
}

export interface PixelRecord extends ImageSize {
  data: Uint8ClampedArray | Uint8Array;
}

export interface ComposedImage extends ImageSize {
  /** Image bytes or a relative path. */
  path: string | FileContent;
  x: number;
  y: number;
}

export interface TarEntry {
  path: string;
  type: string;
  size: number;
}

export type ByteProgress = (fraction: number, detail: { loaded: number; total: number }) => void;

export interface FileHelper {
  /** The data folder. */
  appDataDir: string;
  exists(path: string): boolean;
  /** Where links and ".." lead. */
  realPath(path: string): Promise<string>;
  /** Gives the file a new base name and answers the new path. */
  rename(path: string, name: string): Promise<string>;
  /** Rejects with the text "file is not exists." when it is missing, as the other readers here. */
  read(path: string): Promise<Bytes>;
  read(path: string, options: string | { encoding: string }): Promise<string>;
  read2Str(path: string, encoding?: string): Promise<string>;
  read2JSON(path: string): Promise<JsonValue>;
  /** Absolute by default. */
  read2Buffer(path: string, isAbsolute?: boolean): Promise<Bytes>;
  /** Some bytes of a file; fewer at its end. */
  readPart(path: string, start: number, length: number): Promise<Bytes>;
  /** Relative by default. */
  readGcode(path: string, isAbsolute?: boolean): Promise<string>;
  write(path: string, data: FileContent, options?: WriteSettings): Promise<void>;
  writeSync(path: string, data: FileContent, options?: WriteSettings): void;
  writeJson(path: string, value: JsonValue): Promise<void>;
  writeBlob(path: string, blob: Blob): Promise<void>;
  /** Relative. */
  exactWriteFile(path: string, data: FileContent, options?: WriteSettings): Promise<void>;
  /** Relative. Writes the picture's data address as JSON; large pictures don't hold the page up. */
  writePictureText(path: string, picture: Blob): Promise<void>;
  /** Both relative. Adds the other file's content without its margins, if it has the given size. */
  appendFile(path: string, from: string, part: { size: number; margin: number }): Promise<void>;
  /** Relative; the path's extension decides how the data is written. */
  writeData(path: string, data: string | Uint8ClampedArray | Blob, size?: ImageSize): Promise<void>;
  writeImageDataToFile(name: string, imageData: PixelRecord, quality?: number): Promise<void>;
  /** Relative. */
  writeProcessParam(data: FileContent, path: string): Promise<void>;
  /** Relative. */
  readProcessParam(path: string): Promise<JsonValue>;
  /** Relative. */
  removeFile(path: string): Promise<boolean>;
  remove(path: string): Promise<void>;
  removeSync(path: string): void;
  /** Relative. */
  removeProjectDirSync(folder: string, sub?: string): void;
  /** Relative unless told. */
  emptyAppDirSync(path: string, isAbsolute?: boolean): string;
  /** Relative. */
  getCacheFiles(folder: string): string[];
  readdirSync(path: string): string[];
  readDirectory(path: string): Promise<{ file: string; path: string }[]>;
  /** Relative by default. */
  getFileSize(path: string, isAbsolute?: boolean): Promise<number>;
  /** Relative. */
  statFile(path: string): Promise<FileStatus | undefined>;
  copy(from: string, to: string): Promise<void>;
  /** Relative. */
  copyFileToNewFile(options: {
    oldFile: string;
    newFile: string;
    isResizeImg?: boolean;
    size?: Partial<ImageSize>;
  }): Promise<void>;
  calculateMd5(path: string): Promise<string>;
  imageToBase64(path: string): Promise<string>;
  decodeBase64Image(text: string): { type: string; data: Bytes };
  /** Relative. */
  getImgSize(path: string): Promise<ImageSize>;
  readLineByLine(path: string, onLine: (line: string) => void): Promise<void>;
  /** Relative. */
  openFileDirectory(path: string): Promise<void>;
  openPath(path: string): Promise<void>;

  /** Rejects with "CANCEL" when the user cancels, as every dialog here. */
  openDialog(options?: DialogOptions): Promise<string>;
  /** A truthy result of `check` for the chosen base name rejects with that result. */
  saveDialog(options?: DialogOptions, check?: (name: string) => unknown): Promise<string>;
  save(path: string, data: FileContent, options?: SaveOptions): Promise<string>;
  saveLargeFile(from: string, path: string, isAbsolute?: boolean, options?: SaveOptions): Promise<string>;
  packageAllLog(path: string, extension: string, data: FileContent, options?: SaveOptions): Promise<string>;

  download(url: string, path: string, onProgress?: ByteProgress): Promise<string>;
  /**
   * Brings a file of a package here: what the service announced, whole, or nothing. Takes https only, and http of this
   * computer.
   */
  downloadVerified(
    file: { url: string; md5: string; path: string },
    options?: {
      onProgress?: (fraction: number) => void;
      /** Gets the function that cancels; the download then rejects with the message "canceled". */
      onCancel?: (cancel: () => void) => void;
      /** In ms, without limit when absent. */
      timeout?: number;
    },
  ): Promise<string>;
  /** Fetches into a folder, under the address's own file name, and answers the file's path. */
  downloadFile(
    url: string,
    options: {
      pathToSave: string;
      onProgress?: (fraction: number) => void;
      /** Gets the function that cancels; the download then rejects with the message "canceled". */
      onCancel?: (cancel: () => void) => void;
      /** In ms, without limit when absent. */
      timeout?: number;
    },
  ): Promise<string>;

  /** Relative. */
  zipDir(folder: string, output: string): Promise<true>;
  /** Relative unless told. */
  zipFiles(files: string[], output: string, isAbsolute?: boolean): Promise<true>;
  zipFile(input: string, output?: string): Promise<string>;
  unzipFile(file: string, folder?: string): Promise<string>;
  unzipGzToDir(file: string, folder: string): Promise<true>;
  createTarFile(entries: string[], folder: string, output: string): void;
  listTarFile(path: string, isAbsolute?: boolean): Promise<TarEntry[]>;
  extractTarFile(
    file: string,
    folder: string,
    isAbsolute?: boolean,
    filter?: (path: string, entry: TarEntry) => boolean,
  ): Promise<void>;

  /** Relative; the file stays open until the call with `isEnd`, which answers its size. */
  writeGCode(path: string, text: string, isEnd?: boolean): Promise<string | { fileName: string; size: number }>;
  /** Relative. */
  combineFiles(files: string[], output: string): Promise<true>;
  /** Relative unless told. */
  writeWithHeadTail(head: string, path: string, tail: string, isAbsolute?: boolean): Promise<string>;
  /** Relative. */
  processImages(options: {
    basePath: string;
    pathData: ComposedImage[];
    outPut: string;
    zoomFactor?: number;
  }): Promise<void>;
  /** Enlarges an image about its centre and keeps its size. */
  zoomImageCenter(image: FileContent, factor: number): Promise<Bytes>;
  /** Relative; cuts a rectangle of pixels out of an image file. */
  cropImage(options: {
    path: string;
    outPut: string;
    x: number;
    y: number;
    width: number;
    height: number;
  }): Promise<string>;
}
