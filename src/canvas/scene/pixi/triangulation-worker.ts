import { triangulate } from '../../geometry/triangulate';
import type { TriangulationAnswer, TriangulationRequest } from './fill-triangles';

const scope = globalThis as unknown as {
  onmessage: (event: MessageEvent<TriangulationRequest>) => void;
  postMessage(message: TriangulationAnswer, transfer: Transferable[]): void;
};

scope.onmessage = ({ data: { id, contours, fillRule } }) => {
  try {
    const triangles = triangulate(contours, fillRule);
    scope.postMessage({ id, triangles }, [triangles.positions.buffer, triangles.indices.buffer]);
  } catch (error) {
    scope.postMessage({ id, error: String(error) }, []);
  }
};
