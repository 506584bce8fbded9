/*
 * Brings the pictures of a scene into square canvases, so that one position means the same spot in
 * each. Processed pictures win over loaded ones, and a relief that no step has prepared is worked
 * out here.
 */
import { fitIntoSquareCanvas } from '@/canvas/q-canvas/mockup-images';
import { createDisplacementImg, type Displacement } from './displacement';
import { toSurface, type ProcessedImages, type SceneImages } from './scene-images';

/**
 * Leaves out missing pictures, because spreading an undefined value would wipe out the loaded one.
 */
const pickImages = ({ modelImg, sceneImg, displacementImg }: Partial<SceneImages>): Partial<SceneImages> => ({
  ...(modelImg && { modelImg }),
  ...(sceneImg && { sceneImg }),
  ...(displacementImg && { displacementImg }),
});

/** The one that was prepared, or what the product's own picture tells. */
function reliefOf(
  { displacementImg: own }: SceneImages,
  { displacementImg, mastValue }: ProcessedImages,
): Displacement {
  if (!displacementImg) return createDisplacementImg(toSurface(own));
  // A level of 0 is kept; only a missing or non-finite one becomes 0.5, the middle grey.
  return { canvas: toSurface(displacementImg), mastValue: Number.isFinite(mastValue) ? mastValue! : 0.5 };
}

/** All that a scene shows, as squares of the same place. */
export function toSquarePictures(loaded: SceneImages, processed: ProcessedImages) {
  const images: SceneImages = { ...loaded, ...pickImages(processed) };
  const toSquare = (image: SceneImages['modelImg']) => fitIntoSquareCanvas(toSurface(image));
  const { canvas: relief, mastValue } = reliefOf(images, processed);
  return {
    model: toSquare(images.modelImg),
    displacement: fitIntoSquareCanvas(relief),
    mastValue,
    light: processed.lightImg && toSquare(processed.lightImg),
    cover: images.sceneImg && toSquare(images.sceneImg),
  };
}
