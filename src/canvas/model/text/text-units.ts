export const REFERENCE_FONT_SIZE = 72;
/** One em of the reference frame in millimetres. */
export const REFERENCE_EM = 25.4;
/** Letter spacing and leading are given in tenths of the font size. */
export const SPACING_UNIT = 0.1;

export const ptToMM = (pt: number) => (pt / 72) * 25.4;
export const mmToPT = (mm: number) => (mm / 25.4) * 72;
export const calSpaceByFontSize = (fontSize: number, factor: number) => ptToMM(fontSize) * factor;
