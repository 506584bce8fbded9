import { DxfGroups } from './dxf-groups';

/** One thing that a drawing holds: a stretch of its groups. */
export class DxfEntity {
  /** Points of a polyline that stand as entities of their own in the file. */
  readonly parts: DxfEntity[] = [];
  end: number;

  constructor(
    readonly type: string,
    private readonly groups: DxfGroups,
    readonly start: number,
  ) {
    this.end = start;
  }

  /** The next place of a code, from a place on; -1 when there is none. */
  find(code: number, from = this.start): number {
    for (let i = from; i < this.end; i++) if (this.groups.codeAt(i) === code) return i;
    return -1;
  }

  codeAt(index: number): number | undefined {
    return index < this.end ? this.groups.codeAt(index) : undefined;
  }

  numberAt(index: number): number {
    return Number(this.groups.valueAt(index));
  }

  text(code: number): string | undefined {
    const index = this.find(code);
    return index < 0 ? undefined : this.groups.valueAt(index);
  }

  number(code: number, otherwise = 0): number {
    const index = this.find(code);
    if (index < 0) return otherwise;
    const value = Number.parseFloat(this.groups.valueAt(index));
    return Number.isFinite(value) ? value : otherwise;
  }

  has(code: number): boolean {
    return this.find(code) >= 0;
  }

  numbers(code: number): number[] {
    const found: number[] = [];
    for (let i = this.find(code); i >= 0; i = this.find(code, i + 1)) found.push(this.numberAt(i));
    return found;
  }

  /** The points whose x has this code. */
  points(code: number): [x: number, y: number][] {
    const ys = this.numbers(code + 10);
    return this.numbers(code).map((x, i) => [x, ys[i] ?? 0]);
  }
}

export interface DxfLayer {
  color: number;
  /** Off or frozen. */
  isHidden: boolean;
  /** Then blocks that stand on it are hidden as a whole; else only what they have on no layer of their own. */
  isFrozen: boolean;
  lineType?: string;
}

export interface DxfBlock {
  base: [x: number, y: number];
  entities: DxfEntity[];
}

export interface DxfDrawing {
  /** The first value of each header variable. */
  header: Map<string, string>;
  layers: Map<string, DxfLayer>;
  /** Of each its dashes and gaps in turn, in the drawing's units; none for lines without gaps. */
  lineTypes: Map<string, number[]>;
  blocks: Map<string, DxfBlock>;
  entities: DxfEntity[];
  /** Handles of the inserted blocks of which only a part is to be seen. */
  clipped: Set<string>;
}

/** A clip belongs to a list of filters, that to the list of all that was added to the block, and that to the block. */
function findClipped(clips: readonly DxfEntity[], ownerOf: ReadonlyMap<string, string>): Set<string> {
  const isShown = (clip: DxfEntity) => clip.number(71, 1) !== 0;
  const upwards = (handle = '') => ownerOf.get(handle) ?? '';
  return new Set(clips.filter(isShown).flatMap(clip => upwards(upwards(clip.text(330))) || []));
}

/** Gaps are given as numbers below zero, and a dot as zero. */
function readDashes(lineType: DxfEntity): number[] {
  const dashes: number[] = [];
  for (const length of lineType.numbers(49)) {
    const isGap = length < 0;
    if (dashes.length % 2 === Number(isGap)) dashes.push(Math.abs(length));
    else if (dashes.length) dashes[dashes.length - 1] += Math.abs(length);
    else dashes.push(0, Math.abs(length));
  }
  return dashes.length > 1 ? dashes : [];
}

/** Reads the parts of a drawing that say how it looks. Fails when the text is no drawing. */
export function readDxf(text: string): DxfDrawing {
  const groups = new DxfGroups(text);
  const drawing: DxfDrawing = {
    header: new Map(),
    layers: new Map(),
    lineTypes: new Map(),
    blocks: new Map(),
    entities: [],
    clipped: new Set(),
  };
  const clips: DxfEntity[] = [];
  const ownerOf = new Map<string, string>();
  let section = '';
  let hasSections = false;
  let variable = '';
  let entity: DxfEntity | undefined;
  let polyline: DxfEntity | undefined;
  let block: DxfBlock | undefined;

  const finish = () => {
    if (!entity) return;
    entity.end = groups.length;
    const { type } = entity;
    if (section === 'TABLES') {
      const color = entity.number(62, 7);
      const isFrozen = (entity.number(70) & 1) !== 0;
      if (type === 'LAYER')
        drawing.layers.set((entity.text(2) ?? '').toUpperCase(), {
          color: entity.has(420) ? -1 - entity.number(420) : Math.abs(color),
          isHidden: color < 0 || isFrozen,
          isFrozen,
          lineType: entity.text(6)?.toUpperCase(),
        });
      else if (type === 'LTYPE') drawing.lineTypes.set((entity.text(2) ?? '').toUpperCase(), readDashes(entity));
    } else if (section === 'OBJECTS') {
      if (type === 'SPATIAL_FILTER') clips.push(entity);
      else if (type === 'DICTIONARY') ownerOf.set(entity.text(5) ?? '', entity.text(330) ?? '');
    } else if (section === 'BLOCKS' && type === 'BLOCK') {
      block = { base: entity.points(10)[0] ?? [0, 0], entities: [] };
      drawing.blocks.set((entity.text(2) ?? '').toUpperCase(), block);
    } else if (type === 'ENDBLK') block = undefined;
    else if (type === 'SEQEND') polyline = undefined;
    else if (polyline && (type === 'VERTEX' || type === 'ATTRIB')) polyline.parts.push(entity);
    else if (section === 'ENTITIES' || block) {
      (section === 'ENTITIES' ? drawing.entities : block!.entities).push(entity);
      polyline = type === 'POLYLINE' || (type === 'INSERT' && entity.number(66) === 1) ? entity : undefined;
    }
    entity = undefined;
  };

  for (let code = groups.next(); code !== undefined; code = groups.next()) {
    if (code === 0) {
      finish();
      const { value } = groups;
      if (value === 'SECTION') section = '';
      else if (value === 'ENDSEC') section = 'none';
      else if (section !== 'none') entity = new DxfEntity(value, groups, groups.length);
    } else if (!section && code === 2) {
      section = groups.value;
      hasSections = true;
    } else if (section === 'HEADER') {
      if (code === 9) variable = groups.value;
      else if (!drawing.header.has(variable)) drawing.header.set(variable, groups.value);
    } else if (entity) groups.keep(code);
  }
  finish();
  drawing.clipped = findClipped(clips, ownerOf);
  if (!hasSections) throw new Error('The file is no DXF drawing.');
  return drawing;
}
