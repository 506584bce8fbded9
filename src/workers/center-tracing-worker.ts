import { fixTransparentPix, genCenterTrace } from './center-line';
import { serveWorker } from './worker-shell';

serveWorker({ fixTransparentPix, genCenterTrace });
