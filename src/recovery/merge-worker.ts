import { serveWorker } from '@/workers/worker-shell';
import { mergeChanges } from './merge-changes';

serveWorker({ mergeChanges });
