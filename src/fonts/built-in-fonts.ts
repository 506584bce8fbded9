/*
 * Collects the addresses of the font files that are bundled with the pages. The suffix `?url`
 * makes the bundler hand over a file's address instead of its content, so importing this module
 * loads no font. Two fonts are also described in full, the default and the fallback; the others
 * are listed by address alone, without names or styles. A further font needs both an import and an
 * entry in the list. The files are of four kinds, TTF, OTF, WOFF and SVG, and whoever reads the
 * list has to cope with each. The fallback is imported by a relative path, which breaks if this
 * module moves to another folder.
 */
import alexBrush from '@expo-google-fonts/alex-brush/400Regular/AlexBrush_400Regular.ttf?url';
import caveatRegular from '@expo-google-fonts/caveat/400Regular/Caveat_400Regular.ttf?url';
import caveatMedium from '@expo-google-fonts/caveat/500Medium/Caveat_500Medium.ttf?url';
import caveatSemiBold from '@expo-google-fonts/caveat/600SemiBold/Caveat_600SemiBold.ttf?url';
import caveatBold from '@expo-google-fonts/caveat/700Bold/Caveat_700Bold.ttf?url';
import dancingRegular from '@expo-google-fonts/dancing-script/400Regular/DancingScript_400Regular.ttf?url';
import dancingMedium from '@expo-google-fonts/dancing-script/500Medium/DancingScript_500Medium.ttf?url';
import dancingBold from '@expo-google-fonts/dancing-script/700Bold/DancingScript_700Bold.ttf?url';
import greatVibes from '@expo-google-fonts/great-vibes/400Regular/GreatVibes_400Regular.ttf?url';
import lobster from '@expo-google-fonts/lobster/400Regular/Lobster_400Regular.ttf?url';
import groteskLight from '@expo-google-fonts/space-grotesk/300Light/SpaceGrotesk_300Light.ttf?url';
import groteskRegular from '@expo-google-fonts/space-grotesk/400Regular/SpaceGrotesk_400Regular.ttf?url';
import groteskMedium from '@expo-google-fonts/space-grotesk/500Medium/SpaceGrotesk_500Medium.ttf?url';
import groteskSemiBold from '@expo-google-fonts/space-grotesk/600SemiBold/SpaceGrotesk_600SemiBold.ttf?url';
import groteskBold from '@expo-google-fonts/space-grotesk/700Bold/SpaceGrotesk_700Bold.ttf?url';
import alegreyaScRegular from '@fontsource/alegreya-sc/files/alegreya-sc-latin-400-normal.woff?url';
import alegreyaScItalic from '@fontsource/alegreya-sc/files/alegreya-sc-latin-400-italic.woff?url';
import alegreyaScMedium from '@fontsource/alegreya-sc/files/alegreya-sc-latin-500-normal.woff?url';
import alegreyaScBold from '@fontsource/alegreya-sc/files/alegreya-sc-latin-700-normal.woff?url';
import amitaRegular from '@fontsource/amita/files/amita-latin-400-normal.woff?url';
import amitaBold from '@fontsource/amita/files/amita-latin-700-normal.woff?url';
import arizonia from '@fontsource/arizonia/files/arizonia-latin-400-normal.woff?url';
import atmaLight from '@fontsource/atma/files/atma-latin-300-normal.woff?url';
import atmaRegular from '@fontsource/atma/files/atma-latin-400-normal.woff?url';
import atmaBold from '@fontsource/atma/files/atma-latin-700-normal.woff?url';
import combo from '@fontsource/combo/files/combo-latin-400-normal.woff?url';
import gorditasRegular from '@fontsource/gorditas/files/gorditas-latin-400-normal.woff?url';
import gorditasBold from '@fontsource/gorditas/files/gorditas-latin-700-normal.woff?url';
import grandstanderThin from '@fontsource/grandstander/files/grandstander-latin-100-normal.woff?url';
import grandstanderLightItalic from '@fontsource/grandstander/files/grandstander-latin-300-italic.woff?url';
import grandstanderLight from '@fontsource/grandstander/files/grandstander-latin-300-normal.woff?url';
import grandstanderRegular from '@fontsource/grandstander/files/grandstander-latin-400-normal.woff?url';
import grandstanderMedium from '@fontsource/grandstander/files/grandstander-latin-500-normal.woff?url';
import grandstanderBoldItalic from '@fontsource/grandstander/files/grandstander-latin-700-italic.woff?url';
import grandstanderBold from '@fontsource/grandstander/files/grandstander-latin-700-normal.woff?url';
import lifeSaversRegular from '@fontsource/life-savers/files/life-savers-latin-400-normal.woff?url';
import lifeSaversBold from '@fontsource/life-savers/files/life-savers-latin-700-normal.woff?url';
import londrinaOutline from '@fontsource/londrina-outline/files/londrina-outline-latin-400-normal.woff?url';
import mountainsOfChristmas from '@fontsource/mountains-of-christmas/files/mountains-of-christmas-latin-400-normal.woff?url';
import pinyonScript from '@fontsource/pinyon-script/files/pinyon-script-latin-400-normal.woff?url';
import stardosStencilRegular from '@fontsource/stardos-stencil/files/stardos-stencil-latin-400-normal.woff?url';
import stardosStencilBold from '@fontsource/stardos-stencil/files/stardos-stencil-latin-700-normal.woff?url';
import emsAllure from 'hersheytext/svg_fonts/EMSAllure.svg?url';
import emsElfin from 'hersheytext/svg_fonts/EMSElfin.svg?url';
import emsFelix from 'hersheytext/svg_fonts/EMSFelix.svg?url';
import emsNixish from 'hersheytext/svg_fonts/EMSNixish.svg?url';
import emsNixishItalic from 'hersheytext/svg_fonts/EMSNixishItalic.svg?url';
import emsOsmotron from 'hersheytext/svg_fonts/EMSOsmotron.svg?url';
import emsReadability from 'hersheytext/svg_fonts/EMSReadability.svg?url';
import emsReadabilityItalic from 'hersheytext/svg_fonts/EMSReadabilityItalic.svg?url';
import emsTech from 'hersheytext/svg_fonts/EMSTech.svg?url';
import hersheySans from 'hersheytext/svg_fonts/HersheySans1.svg?url';
import hersheyScript from 'hersheytext/svg_fonts/HersheyScript1.svg?url';
import latoBoldItalic from 'lato-font/fonts/lato-bold-italic/lato-bold-italic.woff?url';
import latoBold from 'lato-font/fonts/lato-bold/lato-bold.woff?url';
import latoItalic from 'lato-font/fonts/lato-normal-italic/lato-normal-italic.woff?url';
import latoRegular from 'lato-font/fonts/lato-normal/lato-normal.woff?url';
import fallback from '../../node_modules/@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf?url';
import { type FontData, FontSource } from './types';

/**
 * The names are written by hand and have to agree with those in the file that `path` leads to,
 * since nothing here compares them. The same address stands in the list of built-in paths too, so
 * the file can be met both there and through this record. The object is shared by everyone who
 * imports it: a change to one of its members would be seen everywhere, so copy it before altering
 * anything.
 */
export const DEFAULT_FONT: FontData = {
  familyName: 'Lato',
  subfamilyName: 'Regular',
  postscriptName: 'Lato-Regular',
  source: FontSource.BUILD_IN,
  path: latoRegular,
};

/** Holds the characters that few fonts have, Chinese ones above all. */
export const FALLBACK_FONT: FontData = {
  familyName: 'Noto Sans S Chinese',
  subfamilyName: 'Regular',
  postscriptName: 'NotoSansHans-Regular',
  source: FontSource.BUILD_IN,
  path: fallback,
};

/** The addresses of the fonts that ship with the pages, relative to a page's origin. */
export const BUILT_IN_FONT_PATHS: string[] = [
  latoRegular,
  latoItalic,
  latoBold,
  latoBoldItalic,
  fallback,
  alexBrush,
  caveatRegular,
  caveatMedium,
  caveatSemiBold,
  caveatBold,
  dancingRegular,
  dancingMedium,
  dancingBold,
  greatVibes,
  lobster,
  pinyonScript,
  groteskLight,
  groteskRegular,
  groteskMedium,
  groteskSemiBold,
  groteskBold,
  grandstanderThin,
  grandstanderLight,
  grandstanderLightItalic,
  grandstanderRegular,
  grandstanderMedium,
  grandstanderBold,
  grandstanderBoldItalic,
  alegreyaScRegular,
  alegreyaScItalic,
  alegreyaScMedium,
  alegreyaScBold,
  amitaRegular,
  amitaBold,
  arizonia,
  atmaLight,
  atmaRegular,
  atmaBold,
  combo,
  gorditasRegular,
  stardosStencilRegular,
  stardosStencilBold,
  gorditasBold,
  lifeSaversRegular,
  lifeSaversBold,
  londrinaOutline,
  mountainsOfChristmas,
  emsAllure,
  emsElfin,
  emsFelix,
  emsNixish,
  emsNixishItalic,
  emsOsmotron,
  emsReadability,
  emsReadabilityItalic,
  emsTech,
  hersheySans,
  hersheyScript,
];
