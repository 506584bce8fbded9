/*
 * Serves makeMaps in a worker: it flattens the picture, builds the relief maps and sends back two
 * of them with their buffers.
 */
import { serveWorker, Transferred } from '@/workers/worker-shell';
import { emptyPixels, type Pixels } from './pixels';
import { ReliefMapSet } from './relief-map-set';

/** Less than this counts as nothing. */
const FAINTEST = 10;

/** What can't be seen is white, so that it stays level. */
export const flatten = ({ data, width, height }: Pixels): Pixels => {
  const flat = emptyPixels(width, height);
  for (let at = 0; at < data.length; at += 4) {
    // A pixel with an alpha of 10 or more keeps its colour unblended and becomes opaque, as the
    // displacement map would otherwise take it for white.
    if (data[at + 3] < FAINTEST) flat.data.fill(255, at, at + 3);
    else flat.data.set(data.subarray(at, at + 3), at);
    flat.data[at + 3] = 255;
  }
  return flat;
};

export interface ReliefMaps {
  displacementMap: Pixels;
  normalMap: Pixels;
}

const makeMaps = (picture: Pixels): Transferred<ReliefMaps> => {
  const set = new ReliefMapSet(
    { invert: true, smoothing: 0 },
    { heightOffset: true, strength: 1.8, level: 9, smoothing: 0, normalType: 1 },
  );
  const { displacementMap, normalMap } = set.getMapsByImage(flatten(picture));
  // The two maps have separate buffers, as a transfer list may not name one twice.
  return new Transferred({ displacementMap, normalMap }, [displacementMap.data.buffer, normalMap.data.buffer]);
};

serveWorker({ makeMaps });
