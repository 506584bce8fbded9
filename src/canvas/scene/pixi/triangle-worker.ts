import { cutTriangles } from './cut-triangles';
import type { WorkerAnswer, WorkerRequest } from './large-shapes';

const scope = globalThis as unknown as {
  onmessage: (event: MessageEvent<WorkerRequest>) => void;
  postMessage(message: WorkerAnswer, transfer: Transferable[]): void;
};

scope.onmessage = ({ data: { id, request } }) => {
  try {
    const triangles = cutTriangles(request);
    scope.postMessage({ id, triangles }, [triangles.positions.buffer, triangles.indices.buffer]);
  } catch (error) {
    scope.postMessage({ id, error: String(error) }, []);
  }
};
