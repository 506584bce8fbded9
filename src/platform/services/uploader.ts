/*
 * Passes uploads on to a storage client that is handed in from outside as a factory. The factory
 * has to be set before the first upload; the client is then made once, for the storage of the
 * current environment, and shared by all calls. Most calls go through unchanged, while the one
 * with an app key turns the client's callbacks into a promise.
 */
import { getKVXStorage } from './environment';

export interface UploadCallbacks {
  onSuccess?: (url: string) => void;
  onError?: (error: unknown) => void;
  onProgress?: (percent: number) => void;
  /** Receives the function that ends the upload. */
  AbortController?: (abort: () => void) => void;
}

export interface UploadOptions {
  timeout?: number;
  callback?: UploadCallbacks;
  [name: string]: unknown;
}

/** The client of the object storage. */
export interface Uploader {
  upload(token: string, configName: string, file: Blob, objectKey: string, options?: UploadOptions): unknown;
  uploadToAliyun(...args: any[]): unknown;
  uploadToAzure(...args: any[]): unknown;
  uploadWithConfig(...args: any[]): unknown;
  getToken(...args: any[]): unknown;
  uploadWithAppKey(
    configName: string,
    file: Blob,
    objectKey: string,
    appKey: string,
    callbacks: UploadCallbacks,
    options?: UploadOptions,
  ): unknown;
}

type CreateUploader = (storageBase: string) => Uploader | Promise<Uploader>;

let create: CreateUploader | undefined;
let shared: Promise<Uploader> | undefined;

/** The storage client hands itself in here; it is made on first use. */
export function setUploader(factory: CreateUploader): void {
  create = factory;
  // Dropping the shared client makes the next call build one with the new factory.
  shared = undefined;
}

async function getUploader(): Promise<Uploader> {
  if (!create) throw new Error('No client of the object storage is set up.');
  // The promise is kept, not the client, so calls that come while it is being made share it. When
  // making it fails, those calls reject and the next one tries again.
  shared ??= Promise.resolve(create(getKVXStorage()));
  shared.catch(() => (shared = undefined));
  return shared;
}

/**
 * `uploadWithAppKey` is left out because its result arrives through callbacks.
 */
const forward =
  <Name extends Exclude<keyof Uploader, 'uploadWithAppKey'>>(name: Name) =>
  async (...args: Parameters<Uploader[Name]>): Promise<any> => {
    const uploader = await getUploader();
    return (uploader[name] as (...args: unknown[]) => unknown)(...args);
  };

export const UploaderService = {
  upload: forward('upload'),
  uploadToAliyun: forward('uploadToAliyun'),
  uploadToAzure: forward('uploadToAzure'),
  uploadWithConfig: forward('uploadWithConfig'),
  getToken: forward('getToken'),
  uploadWithAppKey,
};

/** Gives the address of the uploaded object. */
export async function uploadWithAppKey(
  configName: string,
  file: Blob,
  objectKey: string,
  appKey: string,
  callbacks: UploadCallbacks = {},
  options: UploadOptions = {},
): Promise<string> {
  const uploader = await getUploader();
  return new Promise((resolve, reject) => {
    // The promise takes the place of the caller's own `onSuccess` and `onError`, which are not
    // called; `onProgress` and `AbortController` pass through.
    const settling = { ...callbacks, onSuccess: resolve, onError: reject };
    Promise.resolve(uploader.uploadWithAppKey(configName, file, objectKey, appKey, settling, options)).catch(reject);
  });
}
