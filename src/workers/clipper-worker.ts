import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { area, boolCalculate, scaleOffsetPoints } from './polygon-clipping';

serveWorker({ boolCalculate, scaleOffsetPoints, area });
