/*
 * Offers `boolOp` through the worker shell, answered here by `combinePaths`.
 */
import { type BoolRequest, combinePaths } from './path-boolean';
import { serveWorker } from './worker-shell';

serveWorker({ boolOp: (request: BoolRequest) => combinePaths(request) });
