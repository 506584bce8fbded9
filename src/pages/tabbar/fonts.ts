import { createFontEnvironment, FontManager, type FontBridge } from '@/io/fonts';
import { getBridge } from '@/pages/shared/get-bridge';

let manager: FontManager | undefined;

/** Reads all fonts of this computer, once for all views. */
export const fontManager = (): FontManager =>
  (manager ??= new FontManager(createFontEnvironment(getBridge() as FontBridge | undefined)));
