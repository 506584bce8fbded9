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

const PAGE_SIZE = 20;

/** The service of the cloud projects, for one account. Nothing here rejects. */
export class CloudSyncService {
  constructor(private readonly account: Account) {}

  getProjectDetail = (id: string) => settle<ProjectRecords>(getCloudProjectDetails(id, this.account));
  /** As My Space lists it; nothing when it isn't there. Its details would bring the whole drawing. */
  async findProject(id: string): Promise<Outcome<CloudProjectPage['list'][number]>> {
    for (let current = 1; ; current++) {
      const page = { current, pageSize: PAGE_SIZE };
      const { data, failure } = await settle<CloudProjectPage>(getCloudProjectList(page, this.account));
      if (failure) return { failure };
      const { list = [], totalCount = 0 } = data ?? {};
      const found = list.find(project => String(project.cloudProjectId) === id);
      if (found || !list.length || current * PAGE_SIZE >= totalCount) return { data: found };
    }
  }
  addProject = (body: Uint8Array<ArrayBuffer>) => settle<CloudProjectAnswer>(createCloudProject(body, this.account));
  updateProject = (id: string, body: Uint8Array<ArrayBuffer>) =>
    settle<CloudProjectAnswer>(updateCloudProject(id, body, this.account));
  updateCanvas = (id: string, body: Uint8Array<ArrayBuffer>) =>
    settle<CloudProjectAnswer>(updateCloudProjectCanvas(id, body, this.account));
  deleteCanvas = (data: { cloudProjectId: string; ids: string[] }) =>
    settle<void>(deleteCloudProjectCanvas(data, this.account));
  deleteProject = (data: { localProjectId: string }) => settle<void>(deleteCommonCloudProject(data, this.account));
}
