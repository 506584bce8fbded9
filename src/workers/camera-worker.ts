/*
 * Serves the straightening of photos by four corners; `identifyCircleCode` is offered too but
 * throws.
 */
import { correctedImage, identifyCircleCode, secondCalib } from './camera';
import { serveWorker } from './worker-shell';

serveWorker({ secondCalib, correctedImage, identifyCircleCode });
