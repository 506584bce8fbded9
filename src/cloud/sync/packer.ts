import type { CloudProjectData } from '@/recovery/cloud-file-parser';
import { WorkerPool } from '@/workers/worker-pool';
import type { PackAnswer, PackRequest, ProjectState } from './pack-project';

const pool = new WorkerPool(() => new Worker(new URL('./pack-worker.ts', import.meta.url), { type: 'module' }));

/** Comparing and packing a large project takes its time: it happens beside the page. */
export const packer = {
  packProject: (request: PackRequest) => pool.executeTask<PackAnswer>({ type: 'packProject', params: [request] }),
  describeProject: (data: CloudProjectData) =>
    pool.executeTask<ProjectState>({ type: 'describeProject', params: [data] }),
};
