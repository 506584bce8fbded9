import type { PointLike } from '@/geometry/point';
import type { boolCalculate, scaleOffsetPoints } from '../polygon-clipping';
import { WorkerBasic } from '../worker-basic';

/** Operations on polygons. */
export class ClipperHelper extends WorkerBasic {
  boolCalculate(data: Parameters<typeof boolCalculate>[0]): ReturnType<typeof boolCalculate> {
    return this.request({ type: 'boolCalculate', data });
  }

  scaleOffsetPoints(data: Parameters<typeof scaleOffsetPoints>[0]): ReturnType<typeof scaleOffsetPoints> {
    return this.request({ type: 'scaleOffsetPoints', data });
  }

  area(data: { points: PointLike[] }): Promise<number> {
    return this.request({ type: 'area', data });
  }
}

/** Finds a shape again in a picture and gives a copy of the elements for each place. */
export class ShapeMatchHelper extends WorkerBasic {
  shapeMatch<Copy>(displaysJSON: unknown, options: unknown): Promise<Copy[][]> {
    return this.request({ type: 'getShapeMatchResult', data: { displaysJSON, options } });
  }
}
