import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { findPath, imageDataToBitmap } from './colour-trace';

serveWorker({ imageDataToBitmap, findPath });
