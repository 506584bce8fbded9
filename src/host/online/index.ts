import {
  CANCEL_SERVICE_REQUEST,
  CANCEL_UPLOAD,
  SERVICE_REQUEST,
  UPLOAD_OBJECT,
  UPLOAD_PROGRESS,
} from '@/protocol/services';
import type { RequestServer } from '../request-server';
import { cancelServiceRequest, cancelServiceRequests, sendServiceRequest } from './service-requests';
import { cancelUpload, cancelUploads, uploadObject } from './uploads';

/** Lets pages reach the online services whose addresses the deployment names. */
export function registerOnlineServices({ ipc }: { ipc: RequestServer }): () => void {
  ipc.registerHandlers({
    [SERVICE_REQUEST]: (_, request) => sendServiceRequest(request),
    [CANCEL_SERVICE_REQUEST]: (_, id) => cancelServiceRequest(id),
    [UPLOAD_OBJECT]: (page, request) =>
      uploadObject(request, percent => page.send(UPLOAD_PROGRESS, request.id, percent)),
    [CANCEL_UPLOAD]: (_, id) => cancelUpload(id),
  });
  return () => {
    cancelServiceRequests();
    cancelUploads();
  };
}
