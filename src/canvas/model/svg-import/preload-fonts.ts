import { TextGlyphs, type FontAttributes } from '../text/text-glyphs';
import { noteLost, standInFor } from './text-record';
import { changeCase } from './text-runs';

/** Loads the fonts that a document's texts name, and tells which ones no installed font matches. */
export async function preloadSvgFonts(root: Element): Promise<{ lossFonts: Set<string> }> {
  await new Promise(resolve => setTimeout(resolve));
  if (root.querySelector('text')) await TextGlyphs.fontsKnown();
  const lossFonts = new Set<string>();
  const found: { element: SVGElement; texts: string[]; font: FontAttributes }[] = [];
  for (const element of root.querySelectorAll<SVGElement>('text, text tspan, text textPath, text a')) {
    const computed = getComputedStyle(element);
    const texts = [...element.childNodes]
      .filter(node => node.nodeType === Node.TEXT_NODE && node.textContent?.trim())
      .map(({ textContent }) => changeCase(textContent!, computed));
    if (!texts.length) continue;
    const font = TextGlyphs.fuzzyMatchFontByCssStyle(computed);
    if (!font) noteLost(computed, lossFonts);
    found.push({ element, texts, font: font ?? standInFor(computed) });
  }
  for (const { element, texts, font } of found) {
    for (const text of texts) await TextGlyphs.preloadFontAndGlyphs([text], font);
    // The browser has to measure with the very font that the canvas takes.
    const name = TextGlyphs.pageFontName(font);
    if (!name) continue;
    Object.assign(element.style, { fontFamily: `"${name}"`, fontWeight: 'normal', fontStyle: 'normal' });
    await document.fonts.load(`16px "${name}"`).catch(error => console.warn('FontFace', name, error));
  }
  return { lossFonts };
}
