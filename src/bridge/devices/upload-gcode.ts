import type { UploadGcodeOptions } from '../device-types';
import { host, withTicket } from '../host-operations';
import { absolute } from '../paths';

/** Sends a G-code file to a machine; the host reads and sends it piece by piece. */
export const uploadGcode = async ({
  url,
  path,
  isFullPath = false,
  onProgress,
  onCancel,
  headCode = '',
  tailCode = '',
  content = '',
  mode = 'stream',
}: UploadGcodeOptions) =>
  withTicket(
    ticket => host.upload({ url, path: absolute(path, isFullPath), mode, content, headCode, tailCode, ticket }),
    onProgress && ((loaded, total) => onProgress(total ? loaded / total : 0)),
    onCancel,
  );
