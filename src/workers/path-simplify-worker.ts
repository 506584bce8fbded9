import { simplifyPath } from './simplify-path';
import { serveWorker } from './worker-shell';

serveWorker({ simplifyPath });
