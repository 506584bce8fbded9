import { awaitImage } from '@/canvas/model/load-image';
import { imageToSurface, isPixelArray, pixelsToSurface } from '@/canvas/model/surface';

/** A picture, or the address of one. */
export type MockupImage = string | CanvasImageSource | ImageData;

export interface MockupScene {
  modelImg: MockupImage;
  /** Lies over the printed product. */
  sceneImg?: MockupImage | null;
  displacementImg?: MockupImage | null;
  /** Millimetres for each pixel of the pictures. */
  pxToMm?: number;
}

type LoadedImage = Exclude<MockupImage, string>;

export interface SceneImages {
  modelImg: LoadedImage;
  sceneImg?: LoadedImage;
  displacementImg: LoadedImage;
}

/** What a processing step may put in the place of the loaded pictures, or add to them. */
export interface ProcessedImages {
  modelImg?: LoadedImage;
  sceneImg?: LoadedImage;
  displacementImg?: LoadedImage;
  /** Where the product shines; black is nowhere. */
  lightImg?: LoadedImage;
  mastValue?: number;
}

export type ImageProcessing = (images: SceneImages) => Promise<ProcessedImages | undefined>;

export async function loadSceneImages({ modelImg, sceneImg, displacementImg }: MockupScene): Promise<SceneImages> {
  const load = (image: MockupImage) => awaitImage<LoadedImage>(image);
  const model = load(modelImg);
  const [loadedModel, scene, displacement] = await Promise.all([
    model,
    sceneImg ? load(sceneImg) : undefined,
    displacementImg ? load(displacementImg) : model,
  ]);
  return { modelImg: loadedModel, sceneImg: scene, displacementImg: displacement };
}

/** A step that fails is left out: the scene is made of the pictures as they came. */
export async function processSceneImages(images: SceneImages, step?: ImageProcessing): Promise<ProcessedImages> {
  try {
    return (await step?.(images)) ?? {};
  } catch (error) {
    console.warn('ignore failed function call', error);
    return {};
  }
}

export function toSurface(image: LoadedImage): HTMLCanvasElement {
  if (isPixelArray(image)) return pixelsToSurface(image);
  return image instanceof HTMLCanvasElement ? image : imageToSurface(image);
}
