/*
 * Builds the node that shades the design onto the product and works out the numbers it runs on.
 * `createPreviewNode` sets the pictures and the scene's size once, whereas `shadingValues` is
 * computed anew for each change of place or setting. Its keys have to match the uniforms in
 * `FRAGMENT`. The shader divides colours by their alpha before mixing and multiplies the product's
 * alpha back in at the end.
 */
import { MOCKUP_PREVIEW_CONFIG } from '@/canvas/defaults';
import { getMatrixWithin } from '@/canvas/model/element-transform';
import { Picture, ShadedNode, type SceneNode, type SpriteNode } from '@/canvas/scene';

/**
 * The design follows the product's relief, is laid or multiplied onto it, and ends where the product ends. The product
 * itself is darkened to its colour.
 */
const FRAGMENT = `
in vec2 place;
out vec4 finalColor;
uniform sampler2D designTexture;
uniform sampler2D backgroundTexture;
uniform sampler2D displacementMap;
uniform sampler2D lightTexture;
uniform vec2 sceneSize;
uniform vec3 designAcross;
uniform vec3 designDown;
uniform vec3 tint;
uniform float displacementStrength;
uniform float mastValue;
uniform float isMultiplyBlendMode;
uniform float hasLight;

vec4 plain(vec4 color) {
  return color.a > 0.0 ? vec4(color.rgb / color.a, color.a) : vec4(0.0);
}

void main() {
  vec4 product = plain(texture(backgroundTexture, place));
  vec3 coloured = max(product.rgb + tint, 0.0);
  vec3 point = vec3(place * sceneSize, 1.0);
  float relief = texture(displacementMap, place).r - mastValue;
  vec2 spot = vec2(dot(designAcross, point), dot(designDown, point)) + relief * displacementStrength;
  vec4 design = plain(texture(designTexture, spot));
  if (spot.x < 0.0 || spot.y < 0.0 || spot.x > 1.0 || spot.y > 1.0) design.a = 0.0;
  vec3 printed = isMultiplyBlendMode > 0.5 ? product.rgb * design.rgb : design.rgb;
  if (hasLight > 0.5) printed = 1.0 - (1.0 - printed) * (1.0 - texture(lightTexture, place).r);
  finalColor = vec4(mix(coloured, printed, design.a) * product.a, product.a);
}`;

/** What a scene consists of, as square pictures of the same place. */
export interface ScenePictures {
  model: Picture;
  displacement: Picture;
  /**
   * Null makes `hasLight` 0, and the shader then skips the shine.
   */
  light: Picture | null;
}

export interface ShadingSettings {
  /** Percent. */
  displacementStrength: number;
  isMultiplyBlendMode: boolean;
  /** 0xRRGGBB. */
  modelTint: number;
  mastValue: number;
}

/** The numbers of the shading for a design at its present place. */
export function shadingValues(design: SpriteNode, viewport: SceneNode, settings: ShadingSettings) {
  // Inverted, the matrix leads from the viewport back to the design's pixels; dividing by the
  // content size below makes that 0 to 1. A design 200 pixels wide, scaled by 0.5 and placed at
  // 50, has a = 2 and tx = -100, so a viewport x of 100 gives (200 - 100) / 200 = 0.5, its middle.
  const { a, b, c, d, tx, ty } = getMatrixWithin(design, viewport).invert();
  const { contentWidth: width, contentHeight: height } = design;
  // 0 for a full channel and negative below it, as the shader adds it to the product's colour.
  // White thus changes nothing, and a channel of 51 gives 0.2 - 1 = -0.8 times the ratio.
  const darkening = (shift: number) =>
    (((settings.modelTint >> shift) & 255) / 255 - 1) * MOCKUP_PREVIEW_CONFIG.linearBurnRatio;
  // The strength becomes a share of the design's size: at 5 percent, a relief 0.5 above the flat
  // grey shifts the spot by 0.025.
  return {
    designAcross: [a / width, c / width, tx / width],
    designDown: [b / height, d / height, ty / height],
    tint: [darkening(16), darkening(8), darkening(0)],
    displacementStrength: settings.displacementStrength / 100,
    mastValue: settings.mastValue,
    isMultiplyBlendMode: Number(settings.isMultiplyBlendMode),
  };
}

export function createPreviewNode(
  design: SpriteNode,
  { model, displacement, light }: ScenePictures,
  size: { width: number; height: number },
  values: ReturnType<typeof shadingValues>,
): ShadedNode {
  // Takes the design's picture rather than the element, so the preview shows it even while the
  // element isn't rendered.
  const node = new ShadedNode(
    {
      fragment: FRAGMENT,
      pictures: {
        designTexture: design.picture,
        backgroundTexture: model,
        displacementMap: displacement,
        lightTexture: light,
      },
      values: { ...values, sceneSize: [size.width, size.height], hasLight: Number(light !== null) },
    },
    size.width,
    size.height,
  );
  node.name = 'design-preview';
  return node;
}
