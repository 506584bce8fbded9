import type { GlyphSet } from './glyph-set';

/** The glyphs of the default text in Lato Regular, so that it can be drawn before any font has been loaded. */
export const BUILT_IN_GLYPHS: GlyphSet = {
  fontInfo: {
    unitsPerEm: 2000,
    lineHeight: 30.48,
    ascent: 25.0698,
    descent: -5.4102,
    capHeight: 18.1991,
    xHeight: 12.8651,
    lineGap: 0,
  },
  glyphData: {
    H: {
      dPath:
        'M17.07 -18.2L17.07 0L14.6 0L14.6 -8.28L4.79 -8.28L4.79 0L2.32 0L2.32 -18.2L4.79 -18.2L4.79 -10.08L14.6 -10.08L14.6 -18.2Z',
      advanceWidth: 19.3929,
      advanceHeight: 25.4,
      leftBearing: 2.3241,
      topBearing: 2.2479,
      bbox: { minX: 2.3241, minY: 0, maxX: 17.0688, maxY: 18.1991 },
    },
    E: {
      dPath:
        'M13.55 -2.01L13.54 0L2.32 0L2.32 -18.2L13.54 -18.2L13.54 -16.19L4.79 -16.19L4.79 -10.15L11.87 -10.15L11.87 -8.22L4.79 -8.22L4.79 -2.01Z',
      advanceWidth: 14.6685,
      advanceHeight: 25.4,
      leftBearing: 2.3241,
      topBearing: 2.2479,
      bbox: { minX: 2.3241, minY: 0, maxX: 13.5509, maxY: 18.1991 },
    },
    L: {
      dPath: 'M12.65 -2.07L12.65 0L2.32 0L2.32 -18.2L4.78 -18.2L4.78 -2.07Z',
      advanceWidth: 13.0429,
      advanceHeight: 25.4,
      leftBearing: 2.3241,
      topBearing: 2.2479,
      bbox: { minX: 2.3241, minY: 0, maxX: 12.6492, maxY: 18.1991 },
    },
    O: {
      dPath:
        'M19.14 -9.09Q19.14 -7.05 18.49 -5.34Q17.84 -3.63 16.66 -2.4Q15.48 -1.17 13.82 -0.49Q12.17 0.19 10.16 0.19Q8.15 0.19 6.5 -0.49Q4.85 -1.17 3.67 -2.4Q2.49 -3.63 1.84 -5.34Q1.19 -7.05 1.19 -9.09Q1.19 -11.14 1.84 -12.85Q2.49 -14.55 3.67 -15.79Q4.85 -17.03 6.5 -17.72Q8.15 -18.4 10.16 -18.4Q12.17 -18.4 13.82 -17.72Q15.48 -17.03 16.66 -15.79Q17.84 -14.55 18.49 -12.85Q19.14 -11.14 19.14 -9.09ZM16.61 -9.09Q16.61 -10.77 16.15 -12.1Q15.7 -13.44 14.86 -14.36Q14.02 -15.28 12.83 -15.77Q11.63 -16.27 10.16 -16.27Q8.7 -16.27 7.51 -15.77Q6.31 -15.28 5.47 -14.36Q4.62 -13.44 4.17 -12.1Q3.71 -10.77 3.71 -9.09Q3.71 -7.42 4.17 -6.09Q4.62 -4.76 5.47 -3.84Q6.31 -2.92 7.51 -2.43Q8.7 -1.94 10.16 -1.94Q11.63 -1.94 12.83 -2.43Q14.02 -2.92 14.86 -3.84Q15.7 -4.76 16.15 -6.09Q16.61 -7.42 16.61 -9.09Z',
      advanceWidth: 20.3327,
      advanceHeight: 25.4,
      leftBearing: 1.1938,
      topBearing: 2.0447,
      bbox: { minX: 1.1938, minY: -0.1905, maxX: 19.1389, maxY: 18.4023 },
    },
  },
};
