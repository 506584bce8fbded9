declare module 'libtess' {
  class GluTesselator {
    gluTessCallback(which: number, callback: (...args: never[]) => unknown): void;
    gluTessProperty(which: number, value: number): void;
    gluTessNormal(x: number, y: number, z: number): void;
    gluTessBeginPolygon(data: unknown): void;
    gluTessBeginContour(): void;
    gluTessVertex(coordinates: [number, number, number], data: unknown): void;
    gluTessEndContour(): void;
    gluTessEndPolygon(): void;
  }
  const libtess: {
    GluTesselator: typeof GluTesselator;
    gluEnum: Record<string, number>;
    windingRule: Record<string, number>;
  };
  export default libtess;
}
