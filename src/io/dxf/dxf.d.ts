/**
 * Declares by hand the few `Helper` members that the reader uses.
 */
declare module 'dxf' {
  export class Helper {
    constructor(text: string);
    readonly parsed: { header: { insUnits?: number } };
    toSVG(): string;
    toPolylines(): { polylines: { vertices: [x: number, y: number][] }[] };
  }
}
