import { serveWorker } from '@/workers/worker-shell';
import { fetchProjectCacheUpdateInfo } from './merge-copy';

serveWorker({ fetchProjectCacheUpdateInfo });
