/*
 * Serves `genCenterTrace` from a worker, whitening transparent pixels first because tracing
 * ignores alpha.
 */
import { fixTransparentPix, genCenterTrace } from './center-line';
import { serveWorker } from './worker-shell';

serveWorker({
  genCenterTrace: (image: Parameters<typeof genCenterTrace>[0], threshold?: number) =>
    genCenterTrace(fixTransparentPix(image), threshold),
});
