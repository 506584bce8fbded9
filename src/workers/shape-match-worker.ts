import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { getShapeMatchResult } from './shape-match';

serveWorker({ getShapeMatchResult });
