/**
 * Describes to the compiler a storage client that uploads data in parts and can abort such an
 * upload.
 */
declare module 'ali-oss' {
  export interface Checkpoint {
    name: string;
    uploadId: string;
  }
  export interface MultipartOptions {
    timeout?: number;
    mime?: string;
    headers?: Record<string, string>;
    /** In bytes. */
    partSize?: number;
    /** So many parts are on their way at a time. */
    parallel?: number;
    /**
     * Keep the checkpoint to be able to abort: its `name` and `uploadId` are what
     * `abortMultipartUpload` takes.
     */
    progress?: (fraction: number, checkpoint?: Checkpoint) => void | Promise<void>;
  }
  export default class OSS {
    constructor(options: Record<string, unknown>);
    multipartUpload(name: string, data: Buffer, options?: MultipartOptions): Promise<{ res: { status: number } }>;
    abortMultipartUpload(name: string, uploadId: string): Promise<unknown>;
  }
}
