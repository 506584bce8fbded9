import { minBy } from 'lodash-es';
import { distanceToPolygonEdges } from '@/geometry/bezier';
import type { PointLike } from '@/geometry/point';
import type { TextElement } from '../../../model/text/text-element';
import { TextGlyphs } from '../../../model/text/text-glyphs';
import type { CharMetric, LineMetric } from '../../../model/text/line-metrics';
import type { TextMetrics } from '../../../model/text/text-metrics';

export interface GlyphHit {
  /** The caret position at the side of the character that was hit. */
  charIndex: number;
  lineIndex: number;
  onRightSide: boolean;
}

interface LineEntry {
  lineIndex: number;
  line: LineMetric;
}
interface CharEntry {
  lineIndex: number;
  colIndex: number;
  charIndex: number;
  char: CharMetric;
}

/** Where each typed character begins among those that are shown, and where the last one ends: "ß" is "SS" in capitals. */
function placesInCapitals(text: string): number[] {
  const places = [0];
  for (const typed of text) {
    const start = places.at(-1)!;
    if (typed.length > 1) places.push(start + 1);
    places.push(start + typed.toUpperCase().length);
  }
  return places;
}

/**
 * Where the characters of an edited text stand, in the text's own coordinates. Positions count what was typed, those of
 * `metrics` what is shown.
 */
export class TextEditMetrics {
  readonly metrics: TextMetrics | null;
  readonly #places: number[] | undefined;

  constructor(private readonly text: TextElement) {
    this.metrics = text.fontData ? TextGlyphs.measureTextDisplay(text) : null;
    if (text.isUppercase) this.#places = placesInCapitals(text.text);
  }

  /** The character at a position; each line ends with an empty one. */
  getChar(index: number): CharMetric | undefined {
    const shown = this.#places ? this.#places[index] : index;
    for (const { charMetrics } of this.metrics?.lineMetrics ?? []) {
      const found = charMetrics.get(shown);
      if (found) return found;
    }
    return undefined;
  }

  #hit({ charIndex, lineIndex, char }: CharEntry, onRightSide: boolean): GlyphHit {
    const isBehind = onRightSide !== char.isRightToLeft;
    const shown = charIndex + (isBehind ? char.char.length : 0);
    return { charIndex: this.#places?.findIndex(place => place >= shown) ?? shown, lineIndex, onRightSide };
  }

  *lines(filter?: (line: LineMetric, lineIndex: number) => boolean): Generator<LineEntry> {
    let lineIndex = 0;
    for (const line of this.metrics?.lineMetrics ?? []) {
      if (!filter || filter(line, lineIndex)) yield { lineIndex, line };
      lineIndex++;
    }
  }

  *characters(
    lineFilter?: (line: LineMetric, lineIndex: number) => boolean,
    filter?: (char: CharMetric) => boolean,
  ): Generator<CharEntry> {
    for (const { lineIndex, line } of this.lines(lineFilter)) {
      let colIndex = 0;
      for (const [charIndex, char] of line.charMetrics) {
        if (!filter || filter(char)) yield { lineIndex, colIndex, charIndex, char };
        colIndex++;
      }
    }
  }

  /** The character under a point or nearest to it; the point in the text's own coordinates. */
  findNearest(point: PointLike): GlyphHit | null {
    const lines = this.#linesAt(point);
    let nearest: CharEntry | undefined;
    let least = Infinity;
    for (const entry of this.characters(line => lines.has(line))) {
      if (entry.char.emBox.contains(point)) return this.#hit(entry, isOnRightSide(entry.char, point));
      const distance = distanceToPolygonEdges(point, entry.char.emBox.toPoints());
      if (distance >= least) continue;
      nearest = entry;
      least = distance;
    }
    return nearest ? this.#hit(nearest, isOnRightSide(nearest.char, point)) : null;
  }

  /** Only a character that contains the point. */
  findExact(point: PointLike): GlyphHit | null {
    const [entry] = this.characters(
      ({ emBox }) => isWithin(emBox, point),
      ({ emBox }) => emBox.contains(point),
    );
    return entry ? this.#hit(entry, isOnRightSide(entry.char, point)) : null;
  }

  /** The lines that lie at the height of a point, else the nearest one. */
  #linesAt(point: PointLike): Set<LineMetric> {
    const y = this.#lineCoordinate(point);
    const placeOf = (line: LineMetric) => (y === undefined ? placeInBox(line.emBox, point) : placeInLine(line, y));
    const places = [...this.lines()].map(({ line }) => ({ line, ...placeOf(line) }));
    const found = places.filter(({ isInside }) => isInside);
    const nearest = minBy(places, ({ distance }) => distance);
    if (!found.length && nearest) found.push(nearest);
    return new Set(found.map(({ line }) => line));
  }

  /** The height that the point would have if the text were straight. */
  #lineCoordinate({ x, y }: PointLike): number | undefined {
    const { curveInfo } = this.text;
    if (!curveInfo?.curveDir) return y;
    const path = curveInfo.linePaths?.[0];
    if (!path) return undefined;
    const distance = Math.hypot(x - path.c.x, y - path.c.y);
    return curveInfo.curveDir * (path.radius - distance) + (curveInfo.glyphOffsetY ?? 0);
  }
}

interface Box {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

const isWithin = ({ minX, minY, maxX, maxY }: Box, { x, y }: PointLike) =>
  minX <= x && x <= maxX && minY <= y && y <= maxY;

const corners = ({ minX, minY, maxX, maxY }: Box): PointLike[] => [
  { x: minX, y: minY },
  { x: maxX, y: minY },
  { x: maxX, y: maxY },
  { x: minX, y: maxY },
];

interface Place {
  isInside: boolean;
  /** To the nearest edge. */
  distance: number;
}

const placeInBox = (box: Box, point: PointLike): Place => ({
  isInside: isWithin(box, point),
  distance: distanceToPolygonEdges(point, corners(box)),
});

const placeInLine = ({ straightEmBox: { minY, maxY } }: LineMetric, y: number): Place => ({
  isInside: minY <= y && y <= maxY,
  distance: Math.min(Math.abs(y - minY), Math.abs(y - maxY)),
});

function isOnRightSide({ emBox }: CharMetric, point: PointLike): boolean {
  const { x } = emBox.matrix ? emBox.matrix.applyInverse(point) : point;
  return Math.abs(x - emBox.maxX) < Math.abs(x - emBox.minX);
}
