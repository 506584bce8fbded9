import { openDatabasePort } from '@/platform/shared-database';
import type { ProjectRecords } from '@/recovery/copy-records';
import { WorkerPool } from '@/workers/worker-pool';
import type { PackAnswer, PackRequest } from './pack-project';
import type { ProjectState } from './project-state';

const pool = new WorkerPool(() => new Worker(new URL('./pack-worker.ts', import.meta.url), { type: 'module' }));

/** A database that is lost never answers. */
const LONGEST_TASK = 120_000;
function inTime<Result>(task: Promise<Result>): Promise<Result> {
  const timer = setTimeout(() => pool.clearWorkers(), LONGEST_TASK);
  return task.finally(() => clearTimeout(timer));
}

/** Comparing and packing a large project takes its time: it happens beside the page. */
export const packer = {
  packProject(request: PackRequest): Promise<PackAnswer> {
    // The records needn't pass through the page.
    const port = openDatabasePort();
    return inTime(pool.executeTask<PackAnswer>({ type: 'packProject', params: [request, port], transfer: [port] }));
  },
  describeProject: (data: ProjectRecords) =>
    pool.executeTask<ProjectState>({ type: 'describeProject', params: [data] }),
};
