import type { Placement } from '../scene/gcode-renderer';

/** Where a picture lies on the work area, in millimetres. Without a size one pixel is one millimetre. */
export interface PlacementOptions {
  x?: number;
  y?: number;
  width?: number;
  height?: number;
}

/** Any picture that the page can load. */
export const loadPlacement = async (url: string, options: PlacementOptions = {}): Promise<Placement> => {
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  picture.src = url;
  await picture.decode();
  const { x = 0, y = 0, width = picture.naturalWidth, height = picture.naturalHeight } = options;
  return { image: await createImageBitmap(picture), x, y, width, height };
};

/** A list of pictures, or one. */
export const loadPlacements = async (url: string): Promise<Placement[]> => {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`Network error: ${response.status}`);
  const list = [await response.json()].flat() as (PlacementOptions & { url: string })[];
  return Promise.all(list.map(({ url: picture, ...options }) => loadPlacement(picture, options)));
};
