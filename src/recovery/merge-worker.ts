import { serveWorker } from '@/workers/worker-shell';
import { fetchCloudSyncUpdateInfo } from './merge-changes';

serveWorker({ fetchCloudSyncUpdateInfo });
