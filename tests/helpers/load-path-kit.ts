import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { loadPathKit, type PathKit } from '../../src/geometry/path-kit';

const require = createRequire(import.meta.url);

/** Loads the path-geometry library from its package, for tests that stroke, offset or combine paths. */
export function loadPathKitForTests(): Promise<PathKit> {
  return loadPathKit(async () => {
    const wasmBinary = await readFile(require.resolve('pathkit-wasm/bin/pathkit.wasm'));
    return require('pathkit-wasm')({ wasmBinary });
  });
}
