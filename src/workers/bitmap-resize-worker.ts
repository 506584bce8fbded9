/*
 * Runs imageProcess in a worker and answers with ImageData, listing its pixel buffer for transfer.
 */
import { imageProcess, type ResizeRequest } from './bitmap-resize';
import { serveWorker, Transferred } from './worker-shell';

serveWorker({
  imageProcess(request: ResizeRequest) {
    const { data, width, height } = imageProcess(request);
    return new Transferred(new ImageData(data, width, height), [data.buffer]);
  },
});
