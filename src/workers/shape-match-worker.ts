import { getShapeMatchResult } from './shape-match';
import { serveWorker } from './worker-shell';

serveWorker({ getShapeMatchResult });
