/** Kinds of codes. */
export const BAR_CODE_TYPE = { qrCode: 2, oneDimensionalCode: 1 } as const;
export type BAR_CODE_TYPE = (typeof BAR_CODE_TYPE)[keyof typeof BAR_CODE_TYPE];

const segmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' });
/** As a reader counts them: an emoji is one, and so is a letter with its accent. */
export const countCharacters = (text: string): number => [...segmenter.segment(text)].length;

export const onlyBarCodeCharacters = (text: string): string => text.replace(/[^A-Za-z0-9]/g, '');
