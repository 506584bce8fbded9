import { logger } from '@/platform/logger';

export type ErrorCorrectionLevel = 'L' | 'M' | 'Q' | 'H';

/** A QR code as a PNG data address; null when it can't be drawn. */
export async function createQrCode(
  text: string,
  { errorCorrectionLevel = 'H', width = 1000 }: { errorCorrectionLevel?: ErrorCorrectionLevel; width?: number } = {},
): Promise<string | null> {
  try {
    const { toCanvas } = await import('qrcode');
    const canvas = document.createElement('canvas');
    await toCanvas(canvas, text, { errorCorrectionLevel, width, margin: 2 });
    return canvas.toDataURL('image/png');
  } catch (error) {
    logger.error('生成二维码出错', error);
    return null;
  }
}

/** A bar code as a PNG data address; null when the text doesn't fit the format. */
export async function oneDimensionalCode(
  text: string,
  { format = 'CODE128', displayValue = false, margin = 5, width = 4, height = 200 } = {},
): Promise<string | null> {
  try {
    const { default: draw } = await import('jsbarcode');
    const canvas = document.createElement('canvas');
    draw(canvas, text, { format, displayValue, margin, width, height });
    return canvas.toDataURL('image/png');
  } catch (error) {
    logger.error('生成一维码出错', error);
    return null;
  }
}
