/** Editing the mask of a bitmap on the canvas. The page changes it once, at its start. */
export const MASK_EDITING_CONFIG = {
  enabled: true,
  enabledDoubleClickInteraction: false,
  bitmapBgLineStyle: { width: 1, color: 0x008177, native: true },
  bitmapBgFillStyle: { color: 0xffffff, alpha: 1 },
  bitmapAlpha: 0.3,
  displayLayerAlpha: 0.05,
};
