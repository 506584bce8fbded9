/** What a picture is to be done to. */
export function buildAIParams(wish: { type: 'aiFilter' | 'upscaler'; imageUrl: string; style?: string }) {
  const { type, imageUrl, style } = wish;
  return type === 'aiFilter'
    ? { samples: 1, scene: 'AIFilter', style, face_image_path: imageUrl }
    : { samples: 1, scene: 'Upscaler', upscale_image: imageUrl };
}
