import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { simplifyPath } from './simplify-path';

serveWorker({ simplifyPath });
