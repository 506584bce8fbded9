import { groupBy } from 'lodash-es';
import type { SceneElement } from '@/canvas/contracts';
import { getMatrixWithin } from '@/canvas/model/element-transform';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { neighbours } from '@/project/neighbours';
import { valuesInForce, type ElementParameters } from '@/protocol/element-parameters';
import { PROCESSING_TYPE } from '@/protocol/processing';
import { drawPictures, pixelsOf } from '../../../tests/helpers/pixels';
import { areApart, areEntangled, areTouching, comparePieces, distanceTo, type Cut, type Ring } from './compare-pieces';
import type { Burn } from './read-burns';
import { differ, Measure, type Place, type Spread, write } from './spread';

const PITCH = 0.1;
const CUT_COLOR = 0xfe0002;
export const LEAD_LINE_MISSING = 'has a lead line that isn’t cut';

const ringsOf = (canvas: QCanvas, element: SceneElement): Ring[] => {
  const path = element.toPathData().clone().transform(getMatrixWithin(element, canvas.viewport));
  return [...path.iterateContoursAsPathData()].flatMap(contour => {
    const flat = contour.getPoints();
    const ring: [number, number][] = Array.from({ length: flat.length / 2 }, (_, at) => [
      flat[2 * at],
      flat[2 * at + 1],
    ]);
    if (contour.commands.at(-1)?.type === 'Z') ring.push(ring[0]);
    return ring.length > 1 ? [ring] : [];
  });
};

/** As the machine's package shows them. */
const leadLinesOf = (id: string): Ring[] =>
  (neighbours.device.ext?.tangentLine?.getTangentLineDataById([id]) ?? []).flatMap(({ tangentLineData }) =>
    tangentLineData.map(({ path = '' }) =>
      Array.from(path.matchAll(/([-\d.]+) ([-\d.]+)/g), ([, x, y]) => [Number(x), Number(y)] as const),
    ),
  );

/** How much of an area a scan line's millimetre burns, in one of its passes. */
function shareOf(record: ElementParameters): number {
  const { density = 10 / PITCH, repeat = 1 } = valuesInForce(record);
  return 10 / density / repeat;
}

interface Area {
  name: string;
  rings: readonly Ring[];
  isEvenOdd: boolean;
  /** Only equals are burnt together. */
  settings: string;
  burns: readonly Burn[];
  /** Of the area, by each millimetre. */
  share: number;
}

/** Where a line lies within an area, from left to right. */
function stretchesAt(y: number, { rings, isEvenOdd }: Area): [from: number, to: number][] {
  const crossings = rings.flatMap(ring =>
    ring.flatMap(([x0, y0], at) => {
      const [x1, y1] = ring[(at + 1) % ring.length];
      return y0 > y === y1 > y ? [] : [{ x: x0 + ((y - y0) / (y1 - y0)) * (x1 - x0), turn: y1 > y0 ? 1 : -1 }];
    }),
  );
  crossings.sort((one, other) => one.x - other.x);
  let winding = 0;
  return crossings.flatMap(({ x, turn }, at) => {
    winding += turn;
    return (isEvenOdd ? at % 2 === 0 : winding) ? [[x, crossings[at + 1]?.x ?? x]] : [];
  });
}

/** What lies within any of them, line by line. */
function measureAreas(areas: readonly Area[]): Spread {
  const measure = new Measure();
  const ys = areas.flatMap(({ rings }) => rings.flat().map(([, y]) => y));
  for (let y = Math.min(...ys) + PITCH / 2; y < Math.max(...ys); y += PITCH) {
    let reached = -Infinity;
    for (const [from, to] of areas.flatMap(area => stretchesAt(y, area)).sort(([one], [other]) => one - other)) {
      if (to > reached) measure.add([Math.max(from, reached), y], [to, y], PITCH);
      reached = Math.max(reached, to);
    }
  }
  return measure.spread;
}

/** Those that overlap burn as one. */
function compareAreas(areas: readonly Area[]): string[] {
  const groups: Area[][] = [];
  for (const area of areas) {
    const meets = (other: Area) => other.settings === area.settings && !areApart(other.rings.flat(), area.rings.flat());
    const own = groups.filter(group => group.some(meets));
    for (const group of own) groups.splice(groups.indexOf(group), 1);
    groups.push([...own.flat(), area]);
  }
  return groups.flatMap(group => {
    const measure = new Measure();
    for (const { burns, share } of group) for (const { from, to } of burns) measure.add(from, to, share);
    const fault = differ(measure.spread, measureAreas(group), 0.05, 0.3);
    return fault ? `${group.map(({ name }) => name).join(' and ')}: ${fault}` : [];
  });
}

/** The dark pixels of a picture, as the canvas shows it. */
function measurePicture(canvas: QCanvas, element: SceneElement): Spread {
  const { x, y, width, height } = canvas.getRealBoundsOf(element);
  const others = canvas.getInteractiveElements().filter(one => one !== element && one.visible);
  for (const one of others) one.visible = false;
  const region = { x, y, width, height };
  const { data, ...size } = pixelsOf(drawPictures(canvas.viewport, { region, resolution: 1 / PITCH }));
  for (const one of others) one.visible = true;
  const measure = new Measure();
  const [across, down] = [width / size.width, height / size.height];
  for (let pixel = 0; pixel < size.width * size.height; pixel++) {
    if (!data[pixel * 4 + 3] || data[pixel * 4] > 127) continue;
    const left = x + (pixel % size.width) * across;
    const middle = y + (Math.floor(pixel / size.width) + 0.5) * down;
    measure.add([left, middle], [left + across, middle], down);
  }
  return measure.spread;
}

/** One on each stretch and millimetre. */
const placesOn = (rings: readonly Ring[]): Place[] =>
  rings.flatMap(ring =>
    ring.slice(1).flatMap(([x, y], at) => {
      const [x0, y0] = ring[at];
      const count = Math.ceil(Math.hypot(x - x0, y - y0));
      return Array.from({ length: count }, (_, i): Place => {
        const share = (i + 0.5) / count;
        return [x0 + (x - x0) * share, y0 + (y - y0) * share];
      });
    }),
  );

function measureLines(rings: readonly Ring[]): Spread {
  const measure = new Measure();
  for (const ring of rings) ring.slice(1).forEach((point, at) => measure.add(ring[at], point));
  return measure.spread;
}

/** Jobs for round and curved workpieces don't name their elements: all together they reach as far as what is shown. */
export function compareReach(
  canvas: QCanvas,
  records: Record<string, ElementParameters>,
  burns: readonly Burn[],
  canMake: (type: string) => boolean,
): string[] {
  const made = canvas
    .getInteractiveElements()
    .filter(({ id, visible }) => visible && !records[id]?.processIgnore && canMake(records[id]?.processingType));
  const boxes = made.map(one =>
    one.type === 'BITMAP' ? measurePicture(canvas, one).box : measureLines(ringsOf(canvas, one)).box,
  );
  const wanted = [0, 1, 2, 3].map(side => Math[side < 2 ? 'min' : 'max'](...boxes.map(box => box[side])));
  const way = new Measure();
  for (const { from, to } of burns) way.add(from, to);
  const { box } = way.spread;
  return box.some((value, side) => Math.abs(value - wanted[side]) > 2)
    ? [`all of it reaches over ${write(box)}, not ${write(wanted)}`]
    : [];
}

/**
 * Holds what is seen on a canvas beside what a machine makes of it, and says in words what is different. Areas and lines
 * have their size and place, each is made once, parts and holes measure what is drawn, and cutting comes last.
 */
export function compareBurns(
  canvas: QCanvas,
  records: Record<string, ElementParameters>,
  burns: readonly Burn[],
  canMake: (type: string) => boolean,
): string[] {
  const faults: string[] = [];
  const looks = new Map(canvas.getMultiDisplayConfig('all').map(({ id, config }) => [id, config]));
  const { worldWidth, worldHeight } = canvas.viewport;
  const burnsOf = groupBy(burns, ({ id }) => id);
  const turns = new Map(burns.map((burn, at) => [burn, at]));
  const areas: Area[] = [];
  const cuts: Cut[] = [];
  /** Also of a plate that is there already, and isn't to be cut. */
  const outlines: Ring[] = [];
  const isMadeCut = ({ id, visible }: SceneElement) =>
    visible && records[id]?.processingType === PROCESSING_TYPE.VECTOR_CUTTING && !records[id].processIgnore;
  const isCutting = (id: string) => records[id]?.processingType === PROCESSING_TYPE.VECTOR_CUTTING;
  const madeCuts = new Map(
    canvas.getInteractiveElements().flatMap(one => (isMadeCut(one) ? [[one, ringsOf(canvas, one)]] : [])),
  );
  const allCuts = [...madeCuts.values()].flat();
  const hasNeighbour = (ring: Ring) => allCuts.some(one => areTouching(one, ring));
  /** Lines that together make an outline are cut as one. */
  const isJoined = (ring: Ring) => ring[0] !== ring.at(-1) && allCuts.some(one => areEntangled(one, ring));
  const isCutAt = (place: Place, reach: number) =>
    burns.some(({ id, from, to }) => isCutting(id) && distanceTo(place, [from, to]) <= reach);

  for (const element of canvas.getInteractiveElements()) {
    const { id, type } = element;
    const own = burnsOf[id] ?? [];
    delete burnsOf[id];
    const record = records[id];
    // Those that were made on the way have random ids.
    const name = id.length > 10 ? `a ${type.toLowerCase()}` : id;
    const { x, y, width, height } = canvas.getRealBoundsOf(element);
    // What only reaches beyond the edge is made as long as the beam doesn't.
    const isBeside = x + width < 0 || y + height < 0 || x > worldWidth || y > worldHeight;
    const isCut = record?.processingType === PROCESSING_TYPE.VECTOR_CUTTING;
    if (!element.visible || record?.processIgnore || isBeside) {
      if (own.length) faults.push(`${name} is made, though it isn’t to`);
      if (element.visible && isCut) outlines.push(...ringsOf(canvas, element));
      continue;
    }
    if (!record) {
      faults.push(`${name} has no settings`);
      continue;
    }
    if (!canMake(record.processingType)) continue;
    const look = looks.get(id)!;
    if (type !== 'BITMAP' && (Number(look.lineColor) === CUT_COLOR) !== isCut) faults.push(`${name} looks otherwise`);
    const isArea = type === 'BITMAP' || look.isFill;
    const measure = new Measure();
    for (const { from, to, isHolding } of own) if (!isHolding) measure.add(from, to, isArea ? shareOf(record) : 1);
    const found = measure.spread;
    const say = (fault: string) => fault && faults.push(`${name}: ${fault}`);

    if (type === 'BITMAP') {
      const wanted = measurePicture(canvas, element);
      // Turned pixels have other borders.
      if (wanted.amount > 1) say(differ(found, wanted, 0.15, 0.4 + 1.5 * Math.abs(element.scale.x)));
      continue;
    }
    const rings = madeCuts.get(element) ?? ringsOf(canvas, element);
    if (isArea) {
      const isEvenOdd = (element as { fillRule?: string }).fillRule === 'evenodd';
      const settings = JSON.stringify([element.layerTag, record.processingType, valuesInForce(record)]);
      areas.push({ name, rings, isEvenOdd, settings, burns: own, share: shareOf(record) });
      continue;
    }
    const values = valuesInForce(record);
    const kerf = (isCut && values.enableKerf && values.kerfDistance) || 0;
    const leads = isCut ? leadLinesOf(id) : [];
    const isShared = isCut && ((values.common_edge && rings.some(hasNeighbour)) || rings.some(isJoined));
    /** A line in common is cut as one of them. */
    const others = isShared ? allCuts : [];
    const isLoose = Boolean(isShared || values.enableBreakPoint || leads.length);
    const isNear = (place: Place) => (line: Ring) => distanceTo(place, line) <= kerf / 2 + 0.1;
    if (isCut) outlines.push(...rings);
    const wanted = measureLines(rings);
    if (!isLoose) say(differ(found, wanted, 0.02 + (8 * kerf * rings.length) / wanted.amount, 0.15 + kerf));
    if (isShared && !values.enableBreakPoint && !placesOn(rings).every(place => isCutAt(place, kerf / 2 + 0.1)))
      faults.push(`${name} is cut only in part`);
    if (!isCut || !own.length) continue;
    const ownCuts = rings.map(ring => ({
      id,
      name,
      ring,
      kerf,
      isLoose,
      first: Infinity,
      last: -1,
      way: new Measure(),
    }));
    cuts.push(...ownCuts);
    if (leads.some(([start]) => !own.some(({ from }) => isNear(start)([from, from]))))
      faults.push(`${name} ${LEAD_LINE_MISSING}`);
    for (const burn of own) {
      const middle = [(burn.from[0] + burn.to[0]) / 2, (burn.from[1] + burn.to[1]) / 2] as const;
      const distances = ownCuts.map(({ ring }) => distanceTo(middle, ring));
      const least = Math.min(...distances);
      const nearest = ownCuts[distances.indexOf(least)];
      if (![...rings, ...leads, ...others].some(isNear(middle))) faults.push(`${name} is cut beside its outline`);
      if (!burn.isHolding) nearest.way.add(burn.from, burn.to);
      nearest.first = Math.min(nearest.first, turns.get(burn)!);
      nearest.last = Math.max(nearest.last, turns.get(burn)!);
    }
  }
  faults.push(...compareAreas(areas), ...comparePieces(cuts, outlines, burns, [worldWidth, worldHeight]));
  for (const id of Object.keys(burnsOf)) faults.push(`${id} is made, and isn’t there`);
  const firstCut = burns.findIndex(({ id }) => isCutting(id));
  if (firstCut >= 0 && !burns.slice(firstCut).every(({ id }) => isCutting(id)))
    faults.push('something is engraved after a cut');
  return [...new Set(faults)];
}
