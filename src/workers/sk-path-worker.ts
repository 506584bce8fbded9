import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { type BoolRequest, combinePaths } from './path-boolean';

serveWorker({ boolOp: (request: BoolRequest) => combinePaths(request) });
