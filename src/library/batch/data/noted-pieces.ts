import { projectRevision } from '@/project/project-status';
import type { RowJob, StoredLedger } from './ledger';

/** By job: the revision of the project that knows of it first. */
const revisions = new Map<string, number>();

export function noteJobs(jobs: readonly Pick<RowJob, 'id'>[]): void {
  for (const { id } of jobs) revisions.set(id, projectRevision());
}

/** What a version of the project lacks that knows no later revision than this one; nothing when that is none. */
export function piecesSince({ series, meanings }: StoredLedger, revision: number): StoredLedger | undefined {
  const isMissing = ({ id }: RowJob) => id !== '' && (revisions.get(id) ?? 0) > revision;
  const missing = series
    .map(({ list, pieces }) => ({ list, pieces: pieces.filter(isMissing) }))
    .filter(({ pieces }) => pieces.length > 0);
  return missing.length > 0 ? { series: missing, meanings } : undefined;
}

/** Tells of a job whether it was noted after the revision, which is as old as the project where nobody knows. */
export const createNewsCheck =
  (revision: number) =>
  (id: string, isHere: boolean): boolean =>
    (revisions.get(id) ?? (isHere ? 0 : -1)) > revision;
