import {
  CANCEL_SERVICE_REQUEST,
  CANCEL_UPLOAD,
  SERVICE_REQUEST,
  UPLOAD_OBJECT,
  UPLOAD_PROGRESS,
  type ServiceRequest,
  type UploadRequest,
} from '@/protocol/services';
import type { RequestServer } from '../request-server';
import { cancelServiceRequest, cancelServiceRequests, sendServiceRequest } from './service-requests';
import { cancelUpload, cancelUploads, uploadObject } from './uploads';

/** Lets pages reach the online services whose addresses the deployment names. */
export function registerOnlineServices({ ipc }: { ipc: RequestServer }): () => void {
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
