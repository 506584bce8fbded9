import { serveWorker } from '@/workers/worker-shell';
import { fetchProjectCacheUpdateInfo } from './merge-cache';

serveWorker({ fetchProjectCacheUpdateInfo });
