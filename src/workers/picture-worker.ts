import { applySteps, type EffectStep, type PixelImage } from '@/canvas/model/bitmap/kernels';
import { serveWorker, Transferred } from '@/pages/shared/workers/worker-shell';
import { traceVisiblePixels } from './visible-outline';

serveWorker({
  applySteps({ image, steps }: { image: PixelImage; steps: EffectStep[] }) {
    const { data, width, height } = applySteps(image, steps);
    return new Transferred({ data, width, height }, [data.buffer]);
  },
  traceVisiblePixels,
});
