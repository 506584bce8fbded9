/*
 * Importing this module is enough to start serving `preprocess` to callers.
 */
import { serveWorker } from '@/workers/worker-shell';
import { preprocess } from './preprocess';

serveWorker({ preprocess });
