/*
 * Puts `fetchCloudSyncUpdateInfo` behind the worker shell, as this worker's sole handler.
 */
import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { fetchCloudSyncUpdateInfo } from './merge-changes';

serveWorker({ fetchCloudSyncUpdateInfo });
