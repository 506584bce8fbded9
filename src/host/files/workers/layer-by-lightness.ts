export interface LayerSource {
  originBuffer: Uint8Array;
  /** 3 for RGB, 4 for RGBA. */
  channels: number;
  /** Lightness from one layer to the next, as a fraction of 1. */
  chunk: number;
}

/** The picture in black and white: white where it is lighter than the layer's threshold. */
export const layerByLightness = ({ originBuffer, channels, chunk }: LayerSource, layerIndex: number): Uint8Array => {
  const threshold = 1 - (layerIndex + 1) * chunk;
  const pixels = new Uint8Array(originBuffer.length);
  for (let at = 0; at < pixels.length; at += channels) {
    const [red, green, blue] = [originBuffer[at], originBuffer[at + 1], originBuffer[at + 2]];
    const lightness = (Math.max(red, green, blue) / 255 + Math.min(red, green, blue) / 255) / 2;
    pixels.fill(lightness <= threshold ? 0 : 255, at, at + 3);
    if (channels === 4) pixels[at + 3] = originBuffer[at + 3]!;
  }
  return pixels;
};
