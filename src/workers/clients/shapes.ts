import { WorkerBasic } from '../worker-basic';

/** Operations on polygons. */
export class ClipperHelper extends WorkerBasic {
  boolCalculate<Result = any>(data: unknown): Promise<Result> {
    return this.request({ type: 'boolCalculate', data });
  }

  scaleOffsetPoints<Result = any>(data: unknown): Promise<Result> {
    return this.request({ type: 'scaleOffsetPoints', data });
  }

  area(data: unknown): Promise<number> {
    return this.request({ type: 'area', data });
  }
}

/** Finds a shape again in a picture and gives a copy of the elements for each place. */
export class ShapeMatchHelper extends WorkerBasic {
  shapeMatch<Copy = any>(displaysJSON: unknown, options: unknown): Promise<Copy[][]> {
    return this.request({ type: 'getShapeMatchResult', data: { displaysJSON, options } });
  }
}
