import { findPath, imageDataToBitmap } from './colour-trace';
import { serveWorker } from './worker-shell';

serveWorker({ imageDataToBitmap, findPath });
