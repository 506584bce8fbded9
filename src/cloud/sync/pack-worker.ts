import { takeDatabasePort } from '@/platform/shared-database';
import { serveWorker } from '@/workers/worker-shell';
import { packProject, type PackRequest } from './pack-project';
import { describeProject } from './project-state';

serveWorker({
  describeProject,
  packProject(request: PackRequest, port: MessagePort) {
    takeDatabasePort(port);
    return packProject(request);
  },
});
