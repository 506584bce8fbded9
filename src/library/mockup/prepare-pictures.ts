import { createSurface } from '@/canvas/model/surface';
import { bufferToCanvas, canvasToBlob } from '@/project/picture-conversion';
import { toSurface, type ProcessedImages, type SceneImages } from './preview/scene-images';
import { RecentResults } from './recent-results';

/** Pixels of a side. Folds are soft: finer pictures would only take longer. */
const ENOUGH = 800;

function encode(image: SceneImages['modelImg']): Promise<Blob> {
  const surface = toSurface(image);
  const scale = Math.min(1, ENOUGH / Math.max(surface.width, surface.height));
  if (scale === 1) return canvasToBlob(surface);
  const small = createSurface(Math.round(surface.width * scale), Math.round(surface.height * scale));
  small.getContext('2d')!.drawImage(surface, 0, 0, small.width, small.height);
  return canvasToBlob(small);
}

/** Has the host read relief and shine from a product's pictures. Without them the preview finds a relief itself. */
export async function processMockupImgs(images: SceneImages): Promise<ProcessedImages | undefined> {
  const { kvq } = globalThis as { kvq?: typeof globalThis.kvq };
  if (!kvq) return undefined;
  try {
    const modelImg = await encode(images.modelImg);
    const isShared = images.displacementImg === images.modelImg;
    const [displacementImg, sceneImg] = await Promise.all([
      isShared ? modelImg : encode(images.displacementImg),
      images.sceneImg ? encode(images.sceneImg) : modelImg,
    ]);
    const prepared = await kvq.execMockupImgProcessing({ modelImg, displacementImg, sceneImg });
    if (!prepared) {
      console.warn('execMockupImgProcessing failed');
      return undefined;
    }
    const [light, displacement] = await Promise.all([
      bufferToCanvas(prepared.light),
      bufferToCanvas(prepared.displacement),
    ]);
    return { lightImg: light, displacementImg: displacement, mastValue: prepared.mastValue as number };
  } catch (error) {
    console.warn('processMockupImgs failed', error);
    return undefined;
  }
}

/** Of so many products it needn't be read again. */
const prepared = new RecentResults<ProcessedImages>(4);

/** The same for a product of the catalogue, which always looks the same. */
export const prepareProduct = (id: string, images: SceneImages): Promise<ProcessedImages> =>
  prepared.get(id, async () => {
    const processed = await processMockupImgs(images);
    if (!processed) throw new Error(`The relief of ${id} could not be read.`);
    return processed;
  });
