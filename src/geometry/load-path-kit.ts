import initPathKit from 'pathkit-wasm';
import wasmUrl from 'pathkit-wasm/bin/pathkit.wasm?url';
import { loadPathKit, type PathKit } from './path-kit';

/** Loads the path-geometry library on a page or in a page worker. */
export function loadPathKitOnPage(): Promise<PathKit> {
  return loadPathKit(() => initPathKit({ locateFile: () => wasmUrl }));
}
