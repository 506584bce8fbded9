/*
 * Builds the text of one rectangle, 70 by 50 mm, as different drawing programs write it, in SVG or
 * DXF. The SVG builders nest: `svg` takes the page's attributes and the number of units in a
 * millimetre, `plain` puts a remark before the root, and `inkscape` adds a version attribute to
 * that. For DXF, `dxf` makes four lines and hands them to `write`. `RECTANGLES` calls these once,
 * when the module loads, so what it exports are finished strings.
 */
import { line, write, type Group } from '@/io/dxf/testing/write-dxf';

/** How many units of the drawing a millimetre has. */
const [MM, POINT, PIXEL, OLD_PIXEL] = [1, 72 / 25.4, 96 / 25.4, 90 / 25.4];

/**
 * `unit` has to agree with `page`, or the rectangle is no longer 70 mm wide: at 96 units an inch,
 * 70 mm are 264.567 units. The remark follows the XML declaration because nothing may stand before
 * that.
 */
const svg = (page: string, unit: number, remark = '') =>
  `<?xml version="1.0"?>${remark}<svg xmlns="http://www.w3.org/2000/svg" ${page} version="1.1">
  <rect x="${9 * unit}" y="${9 * unit}" width="${70 * unit}" height="${50 * unit}"/></svg>`;

const plain = (page: string, unit: number) =>
  svg(page, unit, '<!-- Created with Inkscape (http://www.inkscape.org/) -->');
/**
 * With A4 in millimetres and no view box, 0.91 and 0.92 get the same page attributes, yet 70 mm
 * are 248.03 units in one and 264.57 in the other. Apart from the rectangle's own numbers, only
 * the version tells them apart.
 */
const inkscape = (version: string) => (page: string, unit: number) =>
  plain(`${page} xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape" inkscape:version="${version}"`, unit);
const inkscape48 = inkscape('0.48.4 r9939');
const inkscape91 = inkscape('0.91 r13725');
const inkscape92 = inkscape('0.92.4 (5da689c313, 2019-01-14)');
const inkscape1 = inkscape('1.2.2 (b0a8486541, 2022-12-01)');
const illustrator = (page: string) => svg(page, POINT, '<!-- Generator: Adobe Illustrator 24.0.1, SVG Export -->');
/**
 * A hundred units to the millimetre, which fits the view box of 21000 by 29700 that goes with A4
 * below.
 */
const corelDraw = (page: string) => svg(page, 100 * MM, '<!-- Creator: CorelDRAW -->');

const A4 = 'width="210mm" height="297mm"';
const A4_BOX = `${A4} viewBox="0 0 210 297"`;
/**
 * 210 mm × 96 / 25.4 gives 793.70.
 */
const A4_IN_PX = 'width="793.70081" height="1122.5197"';
const A4_IN_PX_BOX = `${A4_IN_PX} viewBox="0 0 793.70081 1122.5197"`;
/**
 * 210 mm × 90 / 25.4 gives 744.09.
 */
const OLD_BOX = 'viewBox="0 0 744.09448 1052.3622"';
const A4_IN_OLD_PX = 'width="744.09448" height="1052.3622"';

const makerPath =
  '<g fill="none" stroke="#000" stroke-width="0.25mm"><path d="M 0 50 L 0 0 L 70 0 L 70 50 L 0 50 Z"/></g>';
/**
 * In DXF, `$INSUNITS` with the value 4 means millimetres; 70 is the group code of a whole number.
 */
const inMillimetres: Group[] = [[9, '$INSUNITS'], [70, 4]]; // prettier-ignore
const dxf = (...more: Group[]) => {
  // Each side starts where the one before it ends, and the last returns to 0, 0, so the four lines
  // close.
  const sides = [[0, 0, 70, 0], [70, 0, 70, 50], [70, 50, 0, 50], [0, 50, 0, 0]] as [number, number, number, number][]; // prettier-ignore
  const lines = sides.flatMap(([x1, y1, x2, y2]) => line(x1, y1, x2, y2, [8, '0'], ...more));
  return write(lines, { header: inMillimetres });
};

/** A rectangle of 70 × 50 mm as each of them writes it. */
export const RECTANGLES = {
  'Inkscape 0.48, px': inkscape48(A4_IN_OLD_PX, OLD_PIXEL),
  'Inkscape 0.48, mm': inkscape48(A4, OLD_PIXEL),
  'Inkscape 0.91, px': inkscape91(A4_IN_OLD_PX, OLD_PIXEL),
  'Inkscape 0.91, px, view box': inkscape91(`${A4_IN_OLD_PX} ${OLD_BOX}`, OLD_PIXEL),
  'Inkscape 0.91, mm': inkscape91(A4, OLD_PIXEL),
  'Inkscape 0.91, mm, view box': inkscape91(`${A4} ${OLD_BOX}`, OLD_PIXEL),
  'Inkscape 0.92, px': inkscape92(A4_IN_PX, PIXEL),
  'Inkscape 0.92, px, view box': inkscape92(A4_IN_PX_BOX, PIXEL),
  'Inkscape 0.92, mm': inkscape92(A4, PIXEL),
  'Inkscape 0.92, mm, view box': inkscape92(A4_BOX, MM),
  'Inkscape 1.x, px': inkscape1(A4_IN_PX, PIXEL),
  'Inkscape 1.x, px, view box': inkscape1(A4_IN_PX_BOX, PIXEL),
  'Inkscape 1.x, mm': inkscape1(A4, PIXEL),
  'Inkscape 1.x, mm, view box': inkscape1(A4_BOX, MM),
  'Inkscape, plain, px': plain(A4_IN_PX, PIXEL),
  'Inkscape, plain, px, view box': plain(A4_IN_PX_BOX, PIXEL),
  'Inkscape, plain, mm': plain(A4, PIXEL),
  'Inkscape, plain, mm, view box': plain(A4_BOX, MM),
  'Inkscape, copied': plain('width="264.56693" height="188.97638"', PIXEL),
  'Illustrator, saved': illustrator('x="0px" y="0px" width="595.28px" height="841.89px" viewBox="0 0 595.28 841.89"'),
  'Illustrator, exported': svg('viewBox="0 0 595.28 841.89"', POINT),
  CorelDRAW: corelDraw(`xml:space="preserve" ${A4} viewBox="0 0 21000 29700"`),
  'LibreCAD, SVG': svg('width="70.00000000mm" height="50.00000000mm" viewBox="0 0 70.00000000 50.00000000"', MM),
  'LibreCAD, DXF': dxf([100, 'AcDbEntity'], [100, 'AcDbLine'], [62, 256], [370, -1], [6, 'ByLayer']),
  'makerjs, SVG': `<svg width="70mm" height="50mm" viewBox="0 0 70 50" xmlns="http://www.w3.org/2000/svg">${makerPath}</svg>`,
  'makerjs, DXF': dxf([6, 'CONTINUOUS']),
};
