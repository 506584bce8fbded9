/*
 * Serves three polygon functions under the request types that `ClipperHelper` sends.
 */
import { area, boolCalculate, scaleOffsetPoints } from './polygon-clipping';
import { serveWorker } from './worker-shell';

serveWorker({ boolCalculate, scaleOffsetPoints, area });
