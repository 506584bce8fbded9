import { UploaderService } from '@/platform/services/object-storage';
import { useNetwork } from '@/platform/use-network';
import type { StorageConfig } from '@/protocol/services';
import type { Account } from '@/recovery/project-source';

export class UploadFailure extends Error {
  readonly code = 'ERR_NETWORK';
}

/** Puts the parts of cloud projects into the storage, below their user. */
export class CloudStaticUploader {
  constructor(private readonly account: Account) {}

  /** Access for a short time. Rejects with the reason: the login may have expired. */
  async getUploadConfig(): Promise<StorageConfig> {
    if (!useNetwork().isOnline.value) throw new UploadFailure('There is no network.');
    return UploaderService.getToken(this.account.token, 'kvx-cloud-storage');
  }

  /** Gives the file's address. */
  uploadFile(config: StorageConfig, file: Blob, name: string): Promise<string> {
    return UploaderService.uploadWithConfig(config, file, `${this.account.uid}/${name}`);
  }
}
