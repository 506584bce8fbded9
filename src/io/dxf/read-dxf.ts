/** One thing that a drawing holds: its groups in the order of the file, codes beside values. */
export class DxfEntity {
  readonly codes: number[] = [];
  readonly values: string[] = [];
  /** Points of a polyline that stand as entities of their own in the file. */
  readonly parts: DxfEntity[] = [];

  constructor(readonly type: string) {}

  text(code: number): string | undefined {
    const index = this.codes.indexOf(code);
    return index < 0 ? undefined : this.values[index];
  }

  number(code: number, otherwise = 0): number {
    const value = Number.parseFloat(this.text(code) ?? '');
    return Number.isFinite(value) ? value : otherwise;
  }

  has(code: number): boolean {
    return this.codes.includes(code);
  }

  numbers(code: number): number[] {
    return this.values.filter((_, i) => this.codes[i] === code).map(Number);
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
}

export interface DxfBlock {
  base: [x: number, y: number];
  entities: DxfEntity[];
}

export interface DxfDrawing {
  /** The first value of each header variable. */
  header: Map<string, string>;
  layers: Map<string, DxfLayer>;
  blocks: Map<string, DxfBlock>;
  entities: DxfEntity[];
}

/** Reads the parts of a drawing that say how it looks. Fails when the text is no drawing. */
export function readDxf(text: string): DxfDrawing {
  const lines = text.split(/\r\n|\r|\n/);
  const drawing: DxfDrawing = { header: new Map(), layers: new Map(), blocks: new Map(), entities: [] };
  let section = '';
  let hasSections = false;
  let variable = '';
  let entity: DxfEntity | undefined;
  let polyline: DxfEntity | undefined;
  let block: DxfBlock | undefined;

  const finish = () => {
    if (!entity) return;
    const { type } = entity;
    if (section === 'TABLES') {
      const color = entity.number(62, 7);
      if (type === 'LAYER')
        drawing.layers.set((entity.text(2) ?? '').toUpperCase(), {
          color: entity.has(420) ? -1 - entity.number(420) : Math.abs(color),
          isHidden: color < 0 || (entity.number(70) & 1) !== 0,
        });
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

  for (let i = 0; i + 1 < lines.length; i += 2) {
    const code = Number.parseInt(lines[i]!, 10);
    const value = lines[i + 1]!.trim();
    if (Number.isNaN(code)) {
      if (!lines[i]!.trim() && !value) continue;
      throw new Error(`The file is no DXF drawing (line ${i + 1}).`);
    }
    if (code === 0) {
      finish();
      if (value === 'SECTION') section = '';
      else if (value === 'ENDSEC') section = 'none';
      else if (section !== 'none') entity = new DxfEntity(value);
    } else if (!section && code === 2) {
      section = value;
      hasSections = true;
    } else if (section === 'HEADER') {
      if (code === 9) variable = value;
      else if (!drawing.header.has(variable)) drawing.header.set(variable, value);
    } else if (entity) {
      entity.codes.push(code);
      entity.values.push(value);
    }
  }
  finish();
  if (!hasSections) throw new Error('The file is no DXF drawing.');
  return drawing;
}
