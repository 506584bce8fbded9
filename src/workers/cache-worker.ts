/*
 * Hands `fetchProjectCacheUpdateInfo` to `serveWorker`, so that it's answered from a worker.
 */
import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { fetchProjectCacheUpdateInfo } from './merge-cache';

serveWorker({ fetchProjectCacheUpdateInfo });
