/** What the AI service says of its styles, prices and tasks. Texts are keys of its own catalogue. */

/** The scene by which the service knows each way to make a picture. */
export const generateMethodMap = {
  sorvane: 'Sorvane',
  vectorgraphics: 'VectorArt',
  imageTextMix: 'ImageTextMix',
  artword: 'CreativeText',
  handpainted: 'FaceSketch',
  relief: 'Relief',
  groupphoto: 'GroupPortraitToSketch',
} as const;
export const historyStatusMap = { line: 1, pending: 2, success: 3, fail: 4 } as const;

/** Either the service's own truth values or its numbers for them. */
type Flag = boolean | number;

export interface PictureStyle {
  key: string;
  name: string;
  type: string;
  /** The way in which its pictures are made. */
  scene: string;
  img?: string;
  label?: string;
  /** Results are traced when they come onto the canvas. */
  isVector?: Flag;
  svgParams?: { aberrationThreshold?: number; turdsize?: number; alphamax?: number };
  /** Only dark parts are kept of a trace. */
  svgNoBackground?: Flag;
  promptKey?: string;
  logoPromptKey?: string;
  logoTextLength?: number;
  isShowLayoutSelect?: Flag;
  /** Seconds that a picture takes. */
  generateTime?: number;
}

/** A way to make one picture from another. */
export interface ImageMethod {
  key: string;
  scene: string;
  name: string;
  img?: string;
  label?: string;
  uploadTitle?: string;
  uploadText?: string;
  uploadTips?: string;
  uploadTipsImages?: string[];
  cropperTitle?: string;
  cropperRatios?: string[];
  cropperExamples?: { img: string; icon?: string; text: string }[];
}

export interface Choice<Key = string> {
  key: Key;
  name: string;
  img?: string;
}

/** By style, type of style, scene, or `def` for all others. */
type Table<Entry> = Record<string, Entry | undefined>;

export interface PanelConfig {
  urlConfig: { creditsRules?: string };
  propmtConfigMap: Table<{ maxlength?: number; title?: string; placeholder?: string }>;
  imageRatioConfigMap: Table<{ show?: Flag; list?: { key: string; name: string; icon?: string }[] }>;
  imageCountConfigtMap: Table<{ def?: number; list?: string }>;
  imageCreditsConfigMap: Table<{ normal?: number }>;
  logoStyleConfigMap: Table<Choice[]>;
  styleList: PictureStyle[];
  imageToImageList: ImageMethod[];
  reliefTypeList: Choice<boolean>[];
  groupPhotoStyleList: Choice[];
}

export const emptyConfig = (): PanelConfig => ({
  urlConfig: {},
  propmtConfigMap: {},
  imageRatioConfigMap: {},
  imageCountConfigtMap: {},
  imageCreditsConfigMap: {},
  logoStyleConfigMap: {},
  styleList: [],
  imageToImageList: [],
  reliefTypeList: [],
  groupPhotoStyleList: [],
});

/** What a task was asked for. */
export interface GenerationParams {
  width: number;
  height: number;
  scene: string;
  style: string;
  samples: number;
  ratio: string;
  seed: number;
  text_prompts: { text: string }[];
  face_image_path: string;
  relief_image_path: string;
  relief_image_mode: string;
  invert: boolean;
  logo_style: string;
  sketch_type: string;
  is_cutout?: Flag;
}

export interface HistoryResult {
  image_url: string;
  image_id?: string;
  image_name?: string;
  /** This one failed. */
  flag?: Flag;
  /** It has been put on a canvas. */
  downloaded?: Flag;
}

export interface HistoryTask {
  id: string;
  scene: string;
  /** 1 waiting in line, 2 being made, 3 done, 4 failed. */
  status: number;
  /** In seconds. */
  estimated_duration: number;
  created_at: number;
  generated_param: Partial<GenerationParams>;
  result: HistoryResult[];
  dislike_status?: Flag;
  failed_code?: unknown;
}

/** The entry for a style, else for its type, else for the scene, else the one for all. */
export const lookUp = <Entry>(table: Table<Entry>, style: PictureStyle | undefined, scene: string): Entry | undefined =>
  [style?.key, style?.type, scene, 'def'].map(key => key && table[key]).find(Boolean) as Entry | undefined;
