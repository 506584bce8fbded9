import { DxfGroups } from './dxf-groups';
import { DxfEntity } from './dxf-entity';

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

const nameOf = (entity: DxfEntity): string => (entity.text(2) ?? '').toUpperCase();

function readLayer(entity: DxfEntity): DxfLayer {
  const color = entity.number(62, 7);
  const isFrozen = (entity.number(70) & 1) !== 0;
  return {
    color: entity.has(420) ? -1 - entity.number(420) : Math.abs(color),
    isHidden: color < 0 || isFrozen,
    isFrozen,
    lineType: entity.text(6)?.toUpperCase(),
  };
}

/** Puts each entity where it belongs in the drawing. */
class DrawingBuilder {
  private readonly drawing: DxfDrawing = {
    header: new Map(),
    layers: new Map(),
    lineTypes: new Map(),
    blocks: new Map(),
    entities: [],
    clipped: new Set(),
  };
  private readonly clips: DxfEntity[] = [];
  private readonly ownerOf = new Map<string, string>();
  /** The block that is being read, and the entity whose parts follow it. */
  private block: DxfBlock | undefined;
  private whole: DxfEntity | undefined;

  setVariable(name: string, value: string): void {
    if (!this.drawing.header.has(name)) this.drawing.header.set(name, value);
  }

  add(section: string, entity: DxfEntity): void {
    const { type } = entity;
    if (section === 'TABLES') this.addStyle(entity);
    else if (section === 'OBJECTS') this.addObject(entity);
    else if (section === 'BLOCKS' && type === 'BLOCK') {
      this.block = { base: entity.points(10)[0] ?? [0, 0], entities: [] };
      this.drawing.blocks.set(nameOf(entity), this.block);
    } else if (type === 'ENDBLK') this.block = undefined;
    else if (type === 'SEQEND') this.whole = undefined;
    else if (this.whole && (type === 'VERTEX' || type === 'ATTRIB')) this.whole.parts.push(entity);
    else this.addShape(entity, section === 'ENTITIES' ? this.drawing.entities : this.block?.entities);
  }

  private addStyle(entity: DxfEntity): void {
    if (entity.type === 'LAYER') this.drawing.layers.set(nameOf(entity), readLayer(entity));
    else if (entity.type === 'LTYPE') this.drawing.lineTypes.set(nameOf(entity), readDashes(entity));
  }

  private addObject(entity: DxfEntity): void {
    if (entity.type === 'SPATIAL_FILTER') this.clips.push(entity);
    else if (entity.type === 'DICTIONARY') this.ownerOf.set(entity.text(5) ?? '', entity.text(330) ?? '');
  }

  private addShape(entity: DxfEntity, list: DxfEntity[] | undefined): void {
    if (!list) return;
    list.push(entity);
    const hasParts = entity.type === 'POLYLINE' || (entity.type === 'INSERT' && entity.number(66) === 1);
    this.whole = hasParts ? entity : undefined;
  }

  finish(): DxfDrawing {
    return { ...this.drawing, clipped: findClipped(this.clips, this.ownerOf) };
  }
}

/** Reads the parts of a drawing that say how it looks. Fails when the text is no drawing. */
export function readDxf(text: string): DxfDrawing {
  const groups = new DxfGroups(text);
  const builder = new DrawingBuilder();
  let section = '';
  let hasSections = false;
  let variable = '';
  let entity: DxfEntity | undefined;

  const endEntity = () => {
    if (!entity) return;
    entity.end = groups.length;
    builder.add(section, entity);
    entity = undefined;
  };
  for (let code = groups.next(); code !== undefined; code = groups.next()) {
    if (code === 0) {
      endEntity();
      const { value } = groups;
      if (value === 'SECTION') section = '';
      else if (value === 'ENDSEC') section = 'none';
      else if (section !== 'none') entity = new DxfEntity(value, groups, groups.length);
    } else if (!section && code === 2) {
      section = groups.value;
      hasSections = true;
    } else if (section === 'HEADER') {
      if (code === 9) variable = groups.value;
      else builder.setVariable(variable, groups.value);
    } else if (entity) groups.keep(code);
  }
  endEntity();
  if (!hasSections) throw new Error('The file is no DXF drawing.');
  return builder.finish();
}
