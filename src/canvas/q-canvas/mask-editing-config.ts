/** Editing the mask of a bitmap on the canvas. The page changes it once, at its start. */
export const MASK_EDITING_CONFIG = {
  enabledDoubleClickInteraction: false,
  outlineColor: 0x008177,
  /** What lies outside the mask is only hinted at. */
  bitmapAlpha: 0.3,
  displayLayerAlpha: 0.05,
};
