import { expect, it, vi } from 'vitest';
import { convertTextToPaths, replaceTextLossFonts } from './lost-fonts';
import { FontSource } from './types';

/**
 * Each text made here has lost the same font, so two of them need one lookup.
 */
const lost = (text: Record<string, unknown>, displayIndex = 0) => ({
  canvasIndex: 0,
  canvasId: 'c',
  displayIndex,
  text,
  fontAttrs: { fontFamily: 'Arial', fontSubfamily: 'Bold', fontSource: FontSource.SYSTEM },
});

it('looks up each font once', () => {
  const getSubstitutedFontData = vi.fn(() => ({
    fontFamily: 'Lato',
    fontSubfamily: 'Regular',
    fontSource: FontSource.BUILD_IN,
  }));
  const texts = [lost({ style: { fontSize: 5 } }), lost({ style: {} })];
  replaceTextLossFonts(texts, { getSubstitutedFontData });
  expect(getSubstitutedFontData).toHaveBeenCalledOnce();
  // The size survives because the substitute's fields are spread over the old style.
  expect(texts[0].text.style).toEqual({
    fontSize: 5,
    fontFamily: 'Lato',
    fontSubfamily: 'Regular',
    fontSource: 'build-in',
  });
});

it('puts the paths in the place of the text', () => {
  const text = { id: 't' };
  const canvases = [{ id: 'c', displays: [{ id: 'a' }, text, { id: 'b' }] }];
  const paths = [{ id: '1' }, { id: '2' }];
  const layout = { convertTextJSONToPathJSONs: () => paths };
  // The text is found by identity: the canvas must hold this very object, not an equal copy.
  convertTextToPaths([lost(text, 1)], canvases, layout);
  expect(canvases[0].displays.map(({ id }) => id)).toEqual(['a', '1', '2', 'b']);
});
