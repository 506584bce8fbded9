/*
 * Serves `edge` to other threads, beside an `init` that does nothing.
 */
import { edge } from './edge';
import { serveWorker } from './worker-shell';

serveWorker({ init: () => {}, edge });
