/*
 * Turns the panel's form into the body of a commit, and the body of a former task back into values
 * for the form. The scene decides which inputs are required, where size and ratio come from, and
 * which fields of the body stay empty. buildCommitBody checks nothing, so findMissing has to come
 * before it.
 */
import { generateMethodMap, type GenerationParams } from '../panel-types';
import { getImageRatioBySize, getImageSizeByRatio } from '../picture-sizes';

const { sorvane, imageTextMix, handpainted, relief, groupphoto } = generateMethodMap;
/**
 * A scene in this list needs a picture, takes its size from it and has its ratio worked out from
 * that size.
 */
const FROM_PICTURE: readonly string[] = [handpainted, relief, groupphoto];

/** What the form holds. */
export interface GenerationForm {
  scene: string;
  style: string;
  prompt: string;
  /** Words that are to stand in the picture. */
  extraText: string;
  ratio: string;
  count: number;
  typography: string;
  invert: boolean;
  groupStyle: string;
  image: { url: string; width: number; height: number };
}

/**
 * Each call makes a new object, the nested image included, so forms never share what they hold.
 */
export const blankForm = (groupStyle = ''): GenerationForm => ({
  scene: '',
  style: '',
  prompt: '',
  extraText: '',
  ratio: '1:1',
  count: 1,
  typography: '',
  invert: false,
  groupStyle,
  image: { url: '', width: 0, height: 0 },
});

export const startsFromPicture = (scene: string): boolean => FROM_PICTURE.includes(scene);
export const hasPrompt = (scene: string): boolean => scene !== groupphoto;
export const hasExtraText = (scene: string): boolean => scene === imageTextMix;
export const isRelief = (scene: string): boolean => scene === relief;
export const isGroupPhoto = (scene: string): boolean => scene === groupphoto;

/** The key of the text that tells what is missing. */
export function findMissing({ scene, prompt, extraText, image }: GenerationForm): string | undefined {
  // Beside a picture words are optional: an empty prompt passes here, even in scenes that send
  // one.
  if (startsFromPicture(scene)) return image.url ? undefined : 'generate.valid.no_image';
  if (!prompt.trim()) return `generate.valid.${hasExtraText(scene) ? 'no_image_prompt' : 'no_prompt'}`;
  return hasExtraText(scene) && !extraText.trim() ? 'generate.valid.no_logotext' : undefined;
}

function sizeOf({ scene, ratio, image }: GenerationForm): { width: number; height: number } {
  // Relief comes before the general case for its fallback, which works for each side alone: 0 by
  // 768 gives 1024 by 768.
  if (scene === relief) return { width: image.width || 1024, height: image.height || 1024 };
  if (startsFromPicture(scene)) return { width: image.width, height: image.height };
  return getImageSizeByRatio(ratio);
}

/** A number for a single picture; several choose their own. */
const getSeedByCount = (count: number): number => (count > 1 ? 0 : Math.floor(Math.random() * 4294967295));

export function buildCommitBody(form: GenerationForm, hasTypography: boolean): GenerationParams {
  const { scene, style, prompt, extraText, ratio, count, typography, invert, groupStyle, image } = form;
  // The order is a contract with formOfTask, which reads the prompt from the first place and the
  // extra text from the second.
  const prompts = [prompt, ...(hasExtraText(scene) ? [extraText] : [])];
  const size = sizeOf(form);
  return {
    ...size,
    scene: scene || sorvane,
    style,
    samples: count,
    seed: getSeedByCount(count),
    invert,
    // The form has no ratios to choose from where the picture decides.
    ratio: startsFromPicture(scene) ? getImageRatioBySize(size.width, size.height) : ratio,
    text_prompts: hasPrompt(scene) ? prompts.map(text => ({ text })) : [],
    face_image_path: scene === handpainted || scene === groupphoto ? image.url : '',
    relief_image_path: scene === relief ? image.url : '',
    relief_image_mode: '',
    logo_style: hasTypography ? typography : '',
    sketch_type: scene === groupphoto ? groupStyle : '',
  };
}

/** What the form held for a task, but for its style. */
export function formOfTask(params: Partial<GenerationParams>): Partial<GenerationForm> {
  // An empty typography or group style is left out of the result, so that assigning it to a form
  // keeps the form's own value.
  const { text_prompts: prompts, logo_style: typography, sketch_type: groupStyle } = params;
  const [prompt, extraText] = prompts ?? [];
  // A task without a ratio gets it from its size, and one without a size either counts as 0 by 0,
  // which gives 1:1.
  const ratio = params.ratio ?? getImageRatioBySize(params.width ?? 0, params.height ?? 0);
  // A body fills at most one of these two, depending on its scene, so the first that isn't empty
  // is the picture.
  const url = params.relief_image_path || params.face_image_path || '';
  return {
    prompt: prompt?.text ?? '',
    extraText: extraText?.text ?? '',
    ratio,
    count: params.samples || 1,
    invert: params.invert ?? false,
    ...(typography && { typography }),
    ...(groupStyle && { groupStyle }),
    image: { url, ...(url ? getImageSizeByRatio(ratio) : { width: 0, height: 0 }) },
  };
}
