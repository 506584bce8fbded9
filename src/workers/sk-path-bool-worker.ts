import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { type BoolRequest, combineChunk } from './path-boolean';

serveWorker({ boolOp: (request: BoolRequest) => combineChunk(request) });
