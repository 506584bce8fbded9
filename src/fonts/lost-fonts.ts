import type { StoredRecord } from '@/canvas/model/text/text-records';
import type { TextFontAttrs } from './types';

export const LossFontProcessMode = { REPLACE_FONT: 'replace-font', TO_PATHS: 'to-paths' } as const;
export type LossFontProcessMode = (typeof LossFontProcessMode)[keyof typeof LossFontProcessMode];

/** A text of a project whose font isn't there. */
export interface LostText {
  canvasIndex: number;
  canvasId: string;
  displayIndex: number;
  text: StoredRecord;
  fontAttrs: TextFontAttrs;
  /** What the text is a mask of. */
  picture?: StoredRecord;
}

export interface StoredCanvas {
  id: string;
  displays: StoredRecord[];
}

interface Substitutes {
  getSubstitutedFontData(attributes: TextFontAttrs): TextFontAttrs | undefined;
}

/** Gives each lost text the font that stands in for its own. */
export function replaceTextLossFonts(lostTexts: LostText[], fonts: Substitutes): void {
  const known = new Map<string, TextFontAttrs | undefined>();
  for (const { text, fontAttrs } of lostTexts) {
    const { fontSource, fontFamily, fontSubfamily } = fontAttrs;
    const key = JSON.stringify([fontSource, fontFamily, fontSubfamily]);
    if (!known.has(key)) known.set(key, fonts.getSubstitutedFontData(fontAttrs));
    const substitute = known.get(key);
    if (substitute)
      text.style = {
        ...text.style,
        fontFamily: substitute.fontFamily,
        fontSubfamily: substitute.fontSubfamily,
        fontSource: substitute.fontSource,
      };
  }
}

interface TextConversion {
  convertTextJSONToPathJSONs(record: StoredRecord): StoredRecord[];
}

/** Turns texts into the outlines that they carry; with `replace` the paths take their places in the canvases. */
export function convertTextToPaths(
  lostTexts: LostText[],
  canvases: StoredCanvas[],
  layout: TextConversion,
  replace = true,
): { canvasId: string; text: StoredRecord; paths: StoredRecord[] }[] {
  const converted = lostTexts.map(({ canvasId, text }) => ({
    canvasId,
    text,
    paths: layout.convertTextJSONToPathJSONs(text),
  }));
  if (replace) {
    const pathsOf = new Map(converted.map(({ text, paths }) => [text, paths]));
    const canvasIds = new Set(converted.map(({ canvasId }) => canvasId));
    for (const canvas of canvases)
      if (canvasIds.has(canvas.id))
        // A text without outlines stays a text: it would be lost otherwise.
        canvas.displays = canvas.displays.flatMap(record => {
          const paths = pathsOf.get(record);
          return paths?.length ? paths : [record];
        });
  }
  return converted;
}

interface GlyphPreloader {
  preloadFontAndGlyphsForObjs(records: StoredRecord[]): Promise<void>;
}

export async function preloadTextGlyphsForCanvas(canvases: StoredCanvas[], fonts: GlyphPreloader): Promise<void> {
  for (const { displays } of canvases) await fonts.preloadFontAndGlyphsForObjs(displays);
}
