import { serveWorker } from '@/workers/worker-shell';
import { describeProject, packProject } from './pack-project';

serveWorker({ describeProject, packProject });
