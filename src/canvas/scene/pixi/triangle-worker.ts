import { cutTriangles } from './cut-triangles';
import type { WorkerAnswer, WorkerRequest } from './large-shapes';

const scope = globalThis as {
  onmessage: (event: MessageEvent<WorkerRequest>) => void;
  postMessage(message: WorkerAnswer, transfer: Transferable[]): void;
};

scope.onmessage = ({ data: { id, points, ends, ...form } }) => {
  try {
    const contours = ends.map((end, i) => points.subarray(ends[i - 1] ?? 0, end));
    const triangles = cutTriangles({ ...form, contours });
    scope.postMessage({ id, triangles }, [triangles.positions.buffer, triangles.indices.buffer]);
  } catch (error) {
    scope.postMessage({ id, error: String(error) }, []);
  }
};
