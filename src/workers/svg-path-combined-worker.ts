import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { combinedPath } from './path-groups';

serveWorker({ combinedPath });
