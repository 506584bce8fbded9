/*
 * Moves existing glyph nodes to their places, first on straight lines and then, if the style has a
 * curve, onto concentric arcs. The straight pass has to come first, because bending reads each
 * node's straight x and the box of the straight text. Both passes walk one flat list of nodes in
 * typing order and skip characters without a glyph in the same way, which keeps nodes and
 * characters matched.
 */
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import { alignOffset } from '@/geometry/sizes';
import type { FontInfo, GlyphSet } from './glyph-set';
import { formsOfLine } from './letter-forms';
import { type CurveInfo, placeOnArc, widthOf } from './line-metrics';
import { calcCurveRadiusByHandle, calcTextCurvePath } from './text-arc';
import type { TextStyle } from './text-style';
import { calSpaceByFontSize, SPACING_UNIT } from './text-units';

/** What the layout needs of the nodes that show the glyphs. */
export interface GlyphNode {
  readonly position: { readonly x: number; readonly y: number };
  setFromMatrix(matrix: MatrixLike): unknown;
}

export interface GlyphContainer {
  readonly children: readonly GlyphNode[];
  getLocalBounds(): RectangleLike;
}

/** From one baseline to the next. */
const pitchOf = ({ lineHeight }: FontInfo, { fontSize, leading }: Pick<TextStyle, 'fontSize' | 'leading'>): number =>
  lineHeight + calSpaceByFontSize(fontSize, leading * SPACING_UNIT);

/** Puts the glyph nodes on straight lines; characters without a glyph have no node. */
export function updateGlyphPositions(
  nodes: readonly GlyphNode[],
  lines: string[],
  { fontInfo, glyphData }: GlyphSet,
  style: Pick<TextStyle, 'fontSize' | 'letterSpacing' | 'leading' | 'align'>,
  origin: PointLike = { x: 0, y: 0 },
): { maxWidth: number; linesWidth: number[] } {
  const letterSpace = calSpaceByFontSize(style.fontSize, style.letterSpacing * SPACING_UNIT);
  const pitch = pitchOf(fontInfo, style);
  const arranged = lines.map(line => formsOfLine(line, glyphData));
  // No space is counted behind the last letter, so right-aligned lines end at their last glyph's
  // advance.
  const linesWidth = arranged.map(({ forms }) => widthOf(forms, glyphData, letterSpace));
  const maxWidth = Math.max(0, ...linesWidth);
  // Runs on across lines, since the nodes of all lines form one list.
  let next = 0;
  arranged.forEach(({ forms, order }, line) => {
    const y = origin.y + line * pitch;
    let x = origin.x + alignOffset(style.align, maxWidth, linesWidth[line]);
    // The nodes stand in the order in which the text was typed.
    const own = forms.map(form => (glyphData[form] ? nodes[next++] : undefined));
    // x advances in this order, which may differ from the typing order; own is indexed by form, so
    // each node still gets its own letter's place.
    for (const index of order) {
      const form = forms[index];
      if (!form) continue;
      const glyph = glyphData[form];
      // A missing glyph takes no room: in "A?B" the B follows the A directly, one letter space
      // apart.
      if (!glyph) {
        console.warn('There is no valid glyph to create display object for', form, glyphData);
        continue;
      }
      own[index]?.setFromMatrix(new Matrix(1, 0, 0, 1, x, y));
      x += glyph.advanceWidth + letterSpace;
    }
  });
  return { maxWidth, linesWidth };
}

/**
 * For a box from 0 to 30 the anchor is 15 when centred and 30 when right-aligned; any other value,
 * even undefined, gives the left edge 0.
 */
export function calcCurveAnchorX(align: string | undefined, bounds: RectangleLike): number {
  if (align === 'center') return bounds.x + bounds.width / 2;
  return align === 'right' ? bounds.x + bounds.width : bounds.x;
}

export const calcCurveAnchorY = (bounds: RectangleLike) => bounds.y + bounds.height / 2;

/** Bends a text that has just been laid out straight, if its style asks for it. */
export function updateTextCurveEffect(
  text: GlyphContainer,
  style: TextStyle,
  lines: string[],
  glyphSet: GlyphSet,
): CurveInfo {
  // A curveY of zero or one that isn't a number gives 0, and the text stays straight.
  const curveDir = Math.sign(style.curveY) || 0;
  // Must be measured before any node is bent, as the anchor is that of the straight text.
  const bounds = text.getLocalBounds();
  const curveAnchor = { x: calcCurveAnchorX(style.align, bounds), y: calcCurveAnchorY(bounds) };
  if (!curveDir) return { curveDir: 0, curveAnchor };
  const { fontInfo } = glyphSet;
  // Negative for sagging text: a handle at 30, -20 gives -32.5.
  const curveRadius = curveDir * calcCurveRadiusByHandle({ x: style.curveX, y: style.curveY });
  const pitch = pitchOf(fontInfo, style);
  // Arched text stands on the arc with its baseline, sagging text hangs from it by its capitals.
  const glyphOffsetY = curveDir === 1 ? 0 : -fontInfo.capHeight;
  // The second argument corrects the radius by the line's distance from the anchor, so all arcs
  // share a centre. Arched lines at 0 and 30.48 around an anchor at 6.24 get +6.24 and -24.24:
  // radii of 38.74 and 8.26 for a radius of 32.5, both centred at y = 38.74. The first baseline is
  // taken to be at y = 0.
  const linePaths = lines.map((_, k) => {
    const y = k * pitch + glyphOffsetY;
    return calcTextCurvePath(curveRadius, -curveDir * (y - curveAnchor.y), curveAnchor.x, y);
  });
  // The curveBaselineIndex picks the line nearest to the centre: the last when arched, the first
  // when sagging.
  const info: CurveInfo = {
    curveDir,
    curveAnchor,
    curveRadius,
    linePaths,
    glyphOffsetX: 0,
    glyphOffsetY,
    curveBaselineIndex: curveDir === 1 ? lines.length - 1 : 0,
    handlePath: calcTextCurvePath(curveRadius, 0, curveAnchor.x, curveAnchor.y),
  };
  bendGlyphs(text.children, lines, glyphSet, info);
  return info;
}

/** Moves glyph nodes from their straight lines onto the arcs. */
export function bendGlyphs(
  nodes: readonly GlyphNode[],
  lines: string[],
  { glyphData }: GlyphSet,
  curveInfo: CurveInfo,
): void {
  let next = 0;
  lines.forEach((line, k) => {
    const arc = curveInfo.linePaths?.[k];
    // Forms without a glyph drop out here because they have no node; keeping them would shift all
    // later nodes by one.
    const drawn = formsOfLine(line, glyphData).forms.flatMap(form => glyphData[form] ?? []);
    for (const glyph of drawn) {
      const node = nodes[next++];
      // Reads the straight x and overwrites it, so a second call needs a new straight layout
      // first. A line without an arc stays where it is.
      if (node && arc) node.setFromMatrix(placeOnArc(arc, node.position.x, glyph, curveInfo));
    }
  });
}
