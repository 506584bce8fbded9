import {
  createCloudProject,
  deleteCloudProjectCanvas,
  deleteCommonCloudProject,
  getCloudProjectDetails,
  updateCloudProject,
  updateCloudProjectCanvas,
  type CloudProjectAnswer,
} from '@/cloud/cloud-projects';
import type { CloudProjectData } from '@/recovery/cloud-file-parser';

/** Why a request didn't succeed: the service's code, or a text when no usable answer came. */
export interface CloudFailure {
  code: number | string;
  data?: any;
  msg?: string;
}
/** Either of the two. */
export interface Outcome<Data> {
  data?: Data;
  failure?: CloudFailure;
}

async function settle<Data>(request: Promise<Data>): Promise<Outcome<Data>> {
  try {
    return { data: await request };
  } catch (error) {
    const { code, data, msg, message } = Object(error) as CloudFailure & { message?: string };
    return { failure: { code: code ?? 'ERR_UNKNOWN', data, msg: msg ?? message } };
  }
}

export const isTransportFailure = ({ code }: CloudFailure): boolean => typeof code === 'string';

/** The service of the cloud projects. Nothing here rejects. */
export class CloudSyncService {
  getProjectDetail = (id: string) => settle<CloudProjectData>(getCloudProjectDetails(id));
  addProject = (body: Uint8Array<ArrayBuffer>) => settle<CloudProjectAnswer>(createCloudProject(body));
  updateProject = (id: string, body: Uint8Array<ArrayBuffer>) =>
    settle<CloudProjectAnswer>(updateCloudProject(id, body));
  updateCanvas = (id: string, body: Uint8Array<ArrayBuffer>) =>
    settle<CloudProjectAnswer>(updateCloudProjectCanvas(id, body));
  deleteCanvas = (data: { cloudProjectId: string; ids: string[] }) => settle<void>(deleteCloudProjectCanvas(data));
  deleteProject = (data: { localProjectId: string }) => settle<void>(deleteCommonCloudProject(data));
}
