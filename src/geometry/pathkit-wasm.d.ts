/**
 * Types the package's default export: an initializer that resolves to a `PathKit`.
 */
declare module 'pathkit-wasm' {
  import type { PathKit } from './path-kit';

  export default function init(options: {
    locateFile?: (file: string) => string;
    wasmBinary?: ArrayBufferView;
  }): Promise<PathKit>;
}
