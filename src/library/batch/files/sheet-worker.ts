import { serveWorker } from '@/workers/worker-shell';
import { readSheet } from './read-sheet';

/** A small file may hold millions of rows. */
serveWorker({ readSheet });
