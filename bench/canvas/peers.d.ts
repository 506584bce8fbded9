declare module 'potrace/lib/Potrace' {
  /** The parts of the tracer that work on a ready bitmap. */
  export default class Potrace {
    _luminanceData: unknown;
    _params: Record<string, unknown>;
    _pathlist: unknown[];
    _bmToPathlist(): void;
    _processPath(): void;
  }
}

declare module 'potrace/lib/types/Bitmap' {
  export default class Bitmap {
    constructor(width: number, height: number);
    data: Uint8Array;
  }
}
