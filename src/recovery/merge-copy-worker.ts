import { serveWorker } from '@/workers/worker-shell';
import { mergeIntoCopy } from './merge-copy';

serveWorker({ mergeIntoCopy });
