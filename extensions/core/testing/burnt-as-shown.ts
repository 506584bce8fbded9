import { groupBy, minBy } from 'lodash-es';
import type { SceneElement } from '@/canvas/contracts';
import { getMatrixWithin } from '@/canvas/model/element-transform';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { neighbours } from '@/project/neighbours';
import { valuesInForce, type ElementParameters } from '@/protocol/element-parameters';
import { PROCESSING_TYPE } from '@/protocol/processing';
import { pixelsOf } from '../../../tests/helpers/canvas-context';
import { drawPictures } from '../../../tests/helpers/draw-pictures';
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

const measureBurns = (burns: readonly Burn[], weight = 1): Spread => {
  const measure = new Measure();
  for (const { from, to, isHolding } of burns) if (!isHolding) measure.add(from, to, weight);
  return measure.spread;
};

/** An element that is to be made, and what the machine makes of it. */
interface Made {
  element: SceneElement;
  name: string;
  record: ElementParameters;
  burns: readonly Burn[];
}

/** Looks at one element after the other, and then at what only shows where all of them are there. */
class Inspection {
  private readonly faults: string[] = [];
  private readonly looks;
  /** By element. What is left in the end belongs to none. */
  private readonly burnsOf: Partial<Record<string, Burn[]>>;
  private readonly turns;
  private readonly areas: Area[] = [];
  private readonly cuts: Cut[] = [];
  /** Also of a plate that is there already, and isn't to be cut. */
  private readonly outlines: Ring[] = [];
  private readonly cutRings: ReadonlyMap<SceneElement, Ring[]>;
  private readonly allCuts: readonly Ring[];

  constructor(
    private readonly canvas: QCanvas,
    private readonly records: Record<string, ElementParameters>,
    private readonly burns: readonly Burn[],
    private readonly canMake: (type: string) => boolean,
  ) {
    this.looks = new Map(canvas.getMultiDisplayConfig('all').map(({ id, config }) => [id, config]));
    this.burnsOf = groupBy(burns, ({ id }) => id);
    this.turns = new Map(burns.map((burn, at) => [burn, at]));
    const isMade = ({ id, visible }: SceneElement) => visible && this.isCut(id) && !records[id].processIgnore;
    const cut = canvas.getInteractiveElements().filter(isMade);
    this.cutRings = new Map(cut.map(one => [one, ringsOf(canvas, one)]));
    this.allCuts = [...this.cutRings.values()].flat();
  }

  private isCut(id: string): boolean {
    return this.records[id]?.processingType === PROCESSING_TYPE.VECTOR_CUTTING;
  }

  /** What only reaches beyond the edge is made as long as the beam doesn't. */
  private isBeside(element: SceneElement): boolean {
    const { worldWidth, worldHeight } = this.canvas.viewport;
    const { x, y, width, height } = this.canvas.getRealBoundsOf(element);
    return x + width < 0 || y + height < 0 || x > worldWidth || y > worldHeight;
  }

  look(element: SceneElement): void {
    const { id, type, visible } = element;
    const burns = this.burnsOf[id] ?? [];
    delete this.burnsOf[id];
    const record = this.records[id];
    // Those that were made on the way have random ids.
    const name = id.length > 10 ? `a ${type.toLowerCase()}` : id;
    if (!visible || record?.processIgnore || this.isBeside(element)) {
      if (burns.length) this.faults.push(`${name} is made, though it isn’t to`);
      if (visible && this.isCut(id)) this.outlines.push(...ringsOf(this.canvas, element));
    } else if (!record) this.faults.push(`${name} has no settings`);
    else if (this.canMake(record.processingType)) this.compare({ element, name, record, burns });
  }

  private compare(made: Made): void {
    const { element, name } = made;
    const { lineColor, isFill } = this.looks.get(element.id)!;
    if (element.type === 'BITMAP') {
      this.comparePicture(made);
      return;
    }
    if ((Number(lineColor) === CUT_COLOR) !== this.isCut(element.id)) this.faults.push(`${name} looks otherwise`);
    if (isFill) this.noteArea(made);
    else this.compareLines(made);
  }

  private say({ name }: Made, fault: string): void {
    if (fault) this.faults.push(`${name}: ${fault}`);
  }

  private comparePicture(made: Made): void {
    const { element, record, burns } = made;
    const wanted = measurePicture(this.canvas, element);
    if (wanted.amount <= 1) return;
    // Turned pixels have other borders.
    const distance = 0.4 + 1.5 * Math.abs(element.scale.x);
    this.say(made, differ(measureBurns(burns, shareOf(record)), wanted, 0.15, distance));
  }

  private noteArea({ element, name, record, burns }: Made): void {
    const rings = ringsOf(this.canvas, element);
    const isEvenOdd = (element as { fillRule?: string }).fillRule === 'evenodd';
    const settings = JSON.stringify([element.layerTag, record.processingType, valuesInForce(record)]);
    this.areas.push({ name, rings, isEvenOdd, settings, burns, share: shareOf(record) });
  }

  private compareLines(made: Made): void {
    const { element, name, record, burns } = made;
    const isCut = this.isCut(element.id);
    const rings = this.cutRings.get(element) ?? ringsOf(this.canvas, element);
    const { enableKerf, kerfDistance, enableBreakPoint, common_edge } = valuesInForce(record);
    const kerf = (isCut && enableKerf && kerfDistance) || 0;
    const leads = isCut ? leadLinesOf(element.id) : [];
    const isShared = isCut && this.isShared(rings, common_edge === true);
    const isLoose = Boolean(isShared || enableBreakPoint || leads.length);
    if (isCut) this.outlines.push(...rings);
    const wanted = measureLines(rings);
    const share = 0.02 + (8 * kerf * rings.length) / wanted.amount;
    if (!isLoose) this.say(made, differ(measureBurns(burns), wanted, share, 0.15 + kerf));
    const isCutAt = (place: Place) =>
      this.burns.some(({ id, from, to }) => this.isCut(id) && distanceTo(place, [from, to]) <= kerf / 2 + 0.1);
    if (isShared && !enableBreakPoint && !placesOn(rings).every(isCutAt))
      this.faults.push(`${name} is cut only in part`);
    if (isCut && burns.length) this.followCut(made, { rings, kerf, isLoose, leads, isShared });
  }

  /** A line in common is cut as one of its owners', and lines that together make an outline are cut as one. */
  private isShared(rings: readonly Ring[], hasCommonEdges: boolean): boolean {
    const hasNeighbour = (ring: Ring) => this.allCuts.some(one => areTouching(one, ring));
    const isJoined = (ring: Ring) => ring[0] !== ring.at(-1) && this.allCuts.some(one => areEntangled(one, ring));
    return (hasCommonEdges && rings.some(hasNeighbour)) || rings.some(isJoined);
  }

  private followCut(
    { element: { id }, name, burns }: Made,
    cut: { rings: readonly Ring[]; kerf: number; isLoose: boolean; leads: readonly Ring[]; isShared: boolean },
  ): void {
    const { rings, kerf, isLoose, leads, isShared } = cut;
    const isNear = (place: Place) => (line: Ring) => distanceTo(place, line) <= kerf / 2 + 0.1;
    const known = [...rings, ...leads, ...(isShared ? this.allCuts : [])];
    const found = rings.map((ring): Cut => ({
      id,
      name,
      ring,
      kerf,
      isLoose,
      first: Infinity,
      last: -1,
      way: new Measure(),
    }));
    this.cuts.push(...found);
    if (leads.some(([start]) => !burns.some(({ from }) => isNear(start)([from, from]))))
      this.faults.push(`${name} ${LEAD_LINE_MISSING}`);
    for (const burn of burns) {
      const middle = [(burn.from[0] + burn.to[0]) / 2, (burn.from[1] + burn.to[1]) / 2] as const;
      if (!known.some(isNear(middle))) this.faults.push(`${name} is cut beside its outline`);
      const nearest = minBy(found, ({ ring }) => distanceTo(middle, ring))!;
      if (!burn.isHolding) nearest.way.add(burn.from, burn.to);
      nearest.first = Math.min(nearest.first, this.turns.get(burn)!);
      nearest.last = Math.max(nearest.last, this.turns.get(burn)!);
    }
  }

  /** Once all elements have been looked at. */
  end(): string[] {
    const { canvas, burns, faults, areas, cuts, outlines } = this;
    const { worldWidth, worldHeight } = canvas.viewport;
    faults.push(...compareAreas(areas), ...comparePieces(cuts, outlines, burns, [worldWidth, worldHeight]));
    for (const id of Object.keys(this.burnsOf)) faults.push(`${id} is made, and isn’t there`);
    const firstCut = burns.findIndex(({ id }) => this.isCut(id));
    if (firstCut >= 0 && !burns.slice(firstCut).every(({ id }) => this.isCut(id)))
      faults.push('something is engraved after a cut');
    return [...new Set(faults)];
  }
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
  const inspection = new Inspection(canvas, records, burns, canMake);
  for (const element of canvas.getInteractiveElements()) inspection.look(element);
  return inspection.end();
}
