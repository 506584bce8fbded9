import { setUploader } from '@/platform/services/uploader';
import { setUpAccount } from './account';

/** Hands the page its account client and its way to the object storage. */
export function setUpOnlineServices(): void {
  setUpAccount();
  setUploader(async base => new (await import('./storage/uploader')).Uploader(base));
}
