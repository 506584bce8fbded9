import { parentPort, workerData } from 'node:worker_threads';
import { layerByLightness, type LayerSource } from './layer-by-lightness';

parentPort?.on('message', ({ layerIndex }: { layerIndex: number }) => {
  const buffer = layerByLightness(workerData as LayerSource, layerIndex);
  parentPort?.postMessage({ buffer, i: layerIndex }, [buffer.buffer as ArrayBuffer]);
});
