import {
  createCloudProject,
  deleteCloudProjectCanvas,
  deleteCommonCloudProject,
  getCloudProjectDetails,
  getCloudProjectList,
  updateCloudProject,
  updateCloudProjectCanvas,
  type CloudProjectAnswer,
  type CloudProjectPage,
} from '@/cloud/cloud-projects';
import type { ProjectRecords } from '@/recovery/copy-records';
import type { Account } from '@/recovery/project-source';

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

/** The service of the cloud projects, for one account. Nothing here rejects. */
export class CloudSyncService {
  constructor(private readonly account: Account) {}

  getProjectDetail = (id: string) => settle<ProjectRecords>(getCloudProjectDetails(id, this.account));
  getProjectList = (page: { current: number; pageSize: number }) =>
    settle<CloudProjectPage>(getCloudProjectList(page, this.account));
  addProject = (body: Uint8Array<ArrayBuffer>) => settle<CloudProjectAnswer>(createCloudProject(body, this.account));
  updateProject = (id: string, body: Uint8Array<ArrayBuffer>) =>
    settle<CloudProjectAnswer>(updateCloudProject(id, body, this.account));
  updateCanvas = (id: string, body: Uint8Array<ArrayBuffer>) =>
    settle<CloudProjectAnswer>(updateCloudProjectCanvas(id, body, this.account));
  deleteCanvas = (data: { cloudProjectId: string; ids: string[] }) =>
    settle<void>(deleteCloudProjectCanvas(data, this.account));
  deleteProject = (data: { localProjectId: string }) => settle<void>(deleteCommonCloudProject(data, this.account));
}
