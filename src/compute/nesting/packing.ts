import { Contacts } from './contacts';
import { gatherParts } from './gather-parts';
import { GrownPieces } from './grown-pieces';
import { layInColumns } from './lay-in-columns';
import { cellFor, OverlapSearch } from './overlap-search';
import { lengthUsedBy, type PackingRequest, type Placing } from './placing';
import { PlainPlaces } from './plain-places';

/** Measuring how more of them overlap would take the whole time: other orders of laying them bring more. */
const MOST_PIECES = 700;
const MOST_ORDERS = 1000;

/**
 * Finds places on a sheet, its left part first, so that the rest stays in one piece. Plain placements come first, which hold
 * until the search has a better one. Nothing when the parts can't be brought onto the sheet in time.
 */
export const packParts = (request: PackingRequest): Placing[] | undefined => {
  const { shapes, spacing, fixed = [], time, longest } = request;
  const begin = performance.now();
  const isLate = (hasResult: boolean) => performance.now() - begin >= (hasResult ? time : longest);
  const findShortest = (results: (Placing[] | undefined)[]): Placing[] | undefined => {
    const known = results.flatMap(places => (places ? [places] : []));
    return known.sort((one, other) => lengthUsedBy(one, shapes) - lengthUsedBy(other, shapes))[0];
  };

  // Columns know nothing of what lies there already.
  const inColumns = fixed.length ? [] : [layInColumns(request, 'width'), layInColumns(request, 'height')];
  const pieces = new GrownPieces(shapes, spacing);
  const isSearched = shapes.reduce((sum, shape) => sum + shape.pieces.length, 0) <= MOST_PIECES;
  const hasColumns = inColumns.some(places => places !== undefined);
  const byOutlines = new PlainPlaces(request, pieces, hasResult => isLate(hasResult || hasColumns));
  const plain = findShortest([...inColumns, byOutlines.find(isSearched ? 1 : MOST_ORDERS)]);
  const search =
    isSearched && new OverlapSearch(request, pieces, hasResult => isLate(hasResult || plain !== undefined));
  const results = [plain, search ? search.run() : undefined];

  const contacts = new Contacts(pieces);
  const least = cellFor(request);
  return findShortest(results.map(places => places && gatherParts(places, request, contacts, least)));
};
