import {
  CANCEL_SERVICE_REQUEST,
  CANCEL_UPLOAD,
  SERVICE_REQUEST,
  type ServiceAnswer,
  type ServiceRequest,
  UPLOAD_OBJECT,
} from '@/protocol/services';
import { cancelOfOthers, letOthersDo } from '../files/user-files';
import type { RequestContext, RequestServer } from '../request-server';
import { cancelUpload, cancelUploads, uploadObject } from './uploads';

/** A stranger's page may have a project ask for pictures of any size: the host has machines to steer. */
const askService = async (page: RequestContext, request: ServiceRequest): Promise<ServiceAnswer> => {
  try {
    return (await letOthersDo(page, 'askService', [request])) as ServiceAnswer;
  } catch (error) {
    console.warn('=> request to a service', error);
    return { failure: { code: 'ERR_NETWORK', message: 'Network Error' } };
  }
};

/** Lets pages reach the online services whose addresses the deployment names. */
export function registerOnlineServices({ ipc }: { ipc: RequestServer }): () => void {
  ipc.registerHandlers({
    [SERVICE_REQUEST]: askService,
    [CANCEL_SERVICE_REQUEST]: (_, id) => cancelOfOthers(id),
    [UPLOAD_OBJECT]: (_, request) => uploadObject(request),
    [CANCEL_UPLOAD]: (_, id) => cancelUpload(id),
  });
  return cancelUploads;
}
