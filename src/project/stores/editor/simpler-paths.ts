import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { PathData } from '@/geometry/path-data';
import { QCanvasManager } from '../../canvases/registry';

export interface SimplifyOptions {
  path?: string | string[];
  threshold?: number;
  repeatTime?: number;
  smoothAngle?: number;
  isSimplify?: boolean;
}

const countNodes = (path: string) =>
  new PathData()
    .addString(path)
    .toPathEditData()
    .contours.reduce((sum, nodes) => sum + nodes.length, 0);

/** Draws paths with fewer nodes. */
export const simplerPaths = () => {
  const canvas = () => QCanvasManager.canvas;

  async function simplify(options: SimplifyOptions): Promise<string | string[]> {
    const { path = '', threshold = 0.5, repeatTime = 1, smoothAngle = 0, isSimplify = false } = options;
    if (!isSimplify || threshold === 0) return path;
    const results: (string | null)[] = await WorkerManager.simplifyPathWorker.simplifyPath(path, {
      threshold,
      repeatTime,
      smoothAngle,
    });
    const better = [path].flat().map((given, i) => {
      const simpler = results[i];
      return simpler && countNodes(simpler) <= countNodes(given) ? simpler : given;
    });
    return Array.isArray(path) ? better : better[0];
  }

  async function simplifyPath(
    options: SimplifyOptions & { needRecord?: boolean; isAbortResult?: { isAbort?: boolean } },
  ): Promise<unknown> {
    const result = await simplify(options);
    if (options.isAbortResult?.isAbort) return undefined;
    const path = Array.isArray(result) ? result.join(' ') : result;
    return canvas()?.updateCurEditorPath({ path }, { needRecord: options.needRecord ?? false });
  }

  return { simplify, simplifyPath };
};
