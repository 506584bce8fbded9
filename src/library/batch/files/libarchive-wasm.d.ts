declare module 'libarchive.js/src/webworker/wasm-gen/libarchive.js' {
  interface LibarchiveModule {
    HEAPU8: Uint8Array;
    cwrap(name: string, result: string | null, parameters: string[]): (...args: any[]) => any;
  }
  const load: (options: { locateFile: () => string }) => Promise<LibarchiveModule>;
  export default load;
}
