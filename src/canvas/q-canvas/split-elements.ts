/*
 * Breaks one element into several that together keep its look and place. A container gives up its
 * own children, a path yields a new path for each contour, and a text yields a new text for each
 * visible character. New parts start from the passed attributes, and their matrices are measured
 * in the frame if one is given. Neither splitter removes the source or adds parts to a parent;
 * that is left to the caller.
 */
import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { getMatrixWithin } from '../model/element-transform';
import { createDisplayByType } from '../model/kinds';
import { divideNotes } from '../model/outline-notes';
import { formsOfLine } from '../model/text/letter-forms';
import type { TextElement } from '../model/text/text-element';
import type { SceneNode } from '../scene';

/** Makes the parts that take the place of an element. */
export type Splitter = (element: SceneElement, attributes: ElementRecord, frame?: SceneNode | null) => SceneElement[];

/** Every contour of a path, or every part of a container, as an element of its own. */
export const splitIntoSubPaths: Splitter = (element, attributes, frame) => {
  const placement = frame ? getMatrixWithin(element, frame) : element.localTransform.clone();
  if (element.type !== DISPLAY_TYPE.PATH) {
    // Copied first, because removeChild changes the children while the loop runs.
    const parts = [...element.children] as SceneElement[];
    for (const part of parts) {
      const matrix = Matrix.product(placement, part.localTransform);
      element.removeChild(part);
      part.setFromMatrix(matrix);
    }
    return parts;
  }
  const text = new PathData({ unArc: false }).addString((element as { dPath?: string }).dPath ?? '').toString();
  // The lookahead keeps each M with its contour: "M0 0L9 0M5 5L9 9" becomes "M0 0L9 0" and "M5 5L9
  // 9".
  const contours = text.split(/(?=M)/);
  const notes = divideNotes(element.customData, () => contours.map(contour => new PathData().addString(contour)));
  return contours.flatMap((dPath, index) => {
    const part = createDisplayByType<SceneElement>(DISPLAY_TYPE.PATH, {
      ...attributes,
      customData: notes[index],
      type: DISPLAY_TYPE.PATH,
      dPath,
    });
    // Notes are looked up by contour index, so dropping a part here doesn't shift those of later
    // ones.
    if (!part?.isVaild()) return [];
    part.setFromMatrix(Matrix.product(placement, part.localTransform));
    return part;
  });
};

/** Every character that shows something as a text of its own, exactly where it stands. */
export const splitTextToCharacters: Splitter = (element, attributes, frame) => {
  const text = element as TextElement;
  const glyphs = text.fontData?.glyphData ?? {};
  // Characters that the font lacks have no node.
  const characters = text.lines.flatMap(line => formsOfLine(line, glyphs).forms).filter(form => glyphs[form]);
  // The index must count blanks too, since they are skipped only after their node is looked up.
  return characters.flatMap((character, index) => {
    const node = text.glyphNodes[index];
    if (!node || !character.trim()) return [];
    const part = createDisplayByType<TextElement>(DISPLAY_TYPE.TEXT, {
      ...attributes,
      type: DISPLAY_TYPE.TEXT,
      text: character,
    });
    const [own] = part?.glyphNodes ?? [];
    if (!part || !own) return [];
    // Undoes the offset of the new text's own glyph: if the old glyph stands at x 30 and the new
    // one sits at 4 within its text, the text goes to 26.
    part.setFromMatrix(getMatrixWithin(node, frame).append(own.localTransform.clone().invert()));
    part.transformCommit();
    return part as SceneElement;
  });
};
