import { takeDatabasePort } from '@/platform/shared-database';
import { serveWorker } from '@/workers/worker-shell';
import { describeProject, packProject, type PackRequest } from './pack-project';

serveWorker({
  describeProject,
  packProject(request: PackRequest, port: MessagePort) {
    takeDatabasePort(port);
    return packProject(request);
  },
});
