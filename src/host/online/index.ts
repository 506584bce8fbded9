import { CANCEL_SERVICE_REQUEST, SERVICE_REQUEST, SERVICE_SETTINGS, type ServiceRequest } from '@/protocol/services';
import { paths } from '../paths';
import type { RequestServer } from '../request-server';
import { cancelServiceRequest, cancelServiceRequests, sendServiceRequest } from './service-requests';
import { readServiceSettings } from './service-settings';

/** Lets pages reach the online services whose addresses the deployment names. */
export function registerOnlineServices({ ipc }: { ipc: RequestServer }): () => void {
  const settings = readServiceSettings(paths.data);
  ipc.registerSyncHandler(SERVICE_SETTINGS, () => settings);
  ipc.registerHandlers({
    [SERVICE_REQUEST]: (_, request: ServiceRequest) => sendServiceRequest(request),
    [CANCEL_SERVICE_REQUEST]: (_, id: string) => cancelServiceRequest(id),
  });
  return cancelServiceRequests;
}
