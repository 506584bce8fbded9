/*
 * Offers `boolOp` through the worker shell, with `combineChunk` doing the work.
 */
import { type BoolRequest, combineChunk } from './path-boolean';
import { serveWorker } from './worker-shell';

serveWorker({ boolOp: (request: BoolRequest) => combineChunk(request) });
