import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { fixTransparentPix, genCenterTrace } from './center-line';

serveWorker({ fixTransparentPix, genCenterTrace });
