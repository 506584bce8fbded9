/*
 * Hands `combinedPath` to the worker shell unwrapped, under its own name.
 */
import { combinedPath } from './path-groups';
import { serveWorker } from './worker-shell';

serveWorker({ combinedPath });
