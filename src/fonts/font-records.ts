/*
 * Turns the faces read from one font file into plain records for the font list, and gives the
 * shape in which such records are stored. Each record carries the path and source of its file; a
 * face that can't be listed yields none, so the result may be shorter than the input or empty.
 */
import { englishName, type FontFileFace } from './font-face';
import type { FontSource, SubFontRecord } from './types';

export interface CachedRecords {
  data: SubFontRecord[];
  mtimeMs?: number;
}

export interface StoredFontRecords {
  appVersion: string;
  fonts: [FontSource, [string, CachedRecords][]][];
}

/** Faces without a name, and hidden ones, whose family begins with a point, are not listed. */
export function toFontRecords(faces: FontFileFace[], path: string, source: FontSource): SubFontRecord[] {
  return faces.flatMap(face => {
    const familyName = englishName(face.familyNames);
    const subfamilyName = englishName(face.subfamilyNames);
    if (!familyName || !subfamilyName || familyName.startsWith('.')) return [];
    // Stays empty when the ranges can't be read, so an empty set doesn't prove that the face has
    // no characters.
    let characterSet: number[] = [];
    try {
      characterSet = face.characterRanges();
    } catch {
      // Found out when the font is needed.
    }
    return {
      type: face.type,
      path,
      postscriptName: face.postscriptName,
      fullName: face.fullName,
      familyName,
      subfamilyName,
      names: face.subfamilyNames,
      familyNames: face.familyNames,
      'OS/2': {
        usWeightClass: face.weight,
        usWidthClass: face.width,
        fsSelection: { italic: face.italic, oblique: face.oblique },
      },
      characterSet,
      numGlyphs: face.numGlyphs,
      scriptList: face.scripts,
      source,
      isVariation: face.isVariation,
    };
  });
}
