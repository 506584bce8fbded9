import {
  CANCEL_SERVICE_REQUEST,
  CANCEL_UPLOAD,
  SERVICE_REQUEST,
  SERVICE_SETTINGS,
  UPLOAD_OBJECT,
  UPLOAD_PROGRESS,
  type ServiceRequest,
  type UploadRequest,
} from '@/protocol/services';
import { paths } from '../paths';
import type { RequestServer } from '../request-server';
import { cancelServiceRequest, cancelServiceRequests, sendServiceRequest } from './service-requests';
import { readServiceSettings } from './service-settings';
import { cancelUpload, cancelUploads, uploadObject } from './uploads';

/** Lets pages reach the online services whose addresses the deployment names. */
export function registerOnlineServices({ ipc }: { ipc: RequestServer }): () => void {
  const settings = readServiceSettings(paths.data);
  ipc.registerSyncHandler(SERVICE_SETTINGS, () => settings);
  ipc.registerHandlers({
    [SERVICE_REQUEST]: (_, request: ServiceRequest) => sendServiceRequest(request),
    [CANCEL_SERVICE_REQUEST]: (_, id: string) => cancelServiceRequest(id),
    [UPLOAD_OBJECT]: (page, request: UploadRequest) =>
      uploadObject(request, percent => page.send(UPLOAD_PROGRESS, request.id, percent)),
    [CANCEL_UPLOAD]: (_, id: string) => cancelUpload(id),
  });
  return () => {
    cancelServiceRequests();
    cancelUploads();
  };
}
