/** A moving picture in the SVGA format: compressed fields, each a number or a part with fields of its own. */
export interface Animation {
  width: number;
  height: number;
  fps: number;
  frames: number;
  sprites: Sprite[];
}

interface Sprite {
  image?: ImageBitmap;
  frames: Frame[];
}

interface Frame {
  alpha: number;
  matrix: number[];
  width: number;
  height: number;
  clip?: Path2D;
  shapes: Shape[];
}

interface Shape {
  path: Path2D;
  matrix: number[];
  fill?: string;
  stroke?: string;
  strokeWidth: number;
  cap: CanvasLineCap;
  join: CanvasLineJoin;
}

const UNMOVED = [1, 0, 0, 1, 0, 0];
const CAPS: CanvasLineCap[] = ['butt', 'round', 'square'];
const JOINS: CanvasLineJoin[] = ['miter', 'round', 'bevel'];
/** The same shapes as in the frame before. */
const KEEP = 3;
const ELLIPSE = 2;
const RECTANGLE = 1;

const utf8 = new TextDecoder();

/** One part's fields, by number. What is absent has its kind's zero. */
class Part {
  private readonly numbers = new Map<number, number>();
  private readonly contents = new Map<number, Uint8Array<ArrayBuffer>[]>();

  constructor(bytes: Uint8Array<ArrayBuffer> = new Uint8Array()) {
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
    let at = 0;
    const whole = () => {
      let value = 0;
      for (let factor = 1; ; factor *= 128) {
        const byte = view.getUint8(at++);
        value += (byte & 127) * factor;
        if (byte < 128) return value;
      }
    };
    while (at < bytes.length) {
      const key = whole();
      const number = Math.floor(key / 8);
      if (key % 8 === 0) this.numbers.set(number, whole());
      else if (key % 8 === 5) {
        this.numbers.set(number, view.getFloat32(at, true));
        at += 4;
      } else if (key % 8 === 2) {
        const length = whole();
        if (at + length > bytes.length) throw new Error('The animation is cut off.');
        const list = this.contents.get(number) ?? [];
        list.push(bytes.subarray(at, (at += length)));
        this.contents.set(number, list);
      } else throw new Error('This is no animation.');
    }
  }

  number(field: number, absent = 0): number {
    return this.numbers.get(field) ?? absent;
  }
  has(field: number): boolean {
    return this.contents.has(field);
  }
  bytes(field: number): Uint8Array<ArrayBuffer> {
    return this.contents.get(field)?.at(-1) ?? new Uint8Array();
  }
  text(field: number): string {
    return utf8.decode(this.bytes(field));
  }
  part(field: number): Part {
    return new Part(this.bytes(field));
  }
  parts(field: number): Part[] {
    return (this.contents.get(field) ?? []).map(bytes => new Part(bytes));
  }
  numbersOf(...fields: number[]): number[] {
    return fields.map(field => this.number(field));
  }
  matrix(field: number): number[] {
    return this.has(field) ? this.part(field).numbersOf(1, 2, 3, 4, 5, 6) : UNMOVED;
  }
  colour(field: number): string | undefined {
    if (!this.has(field)) return undefined;
    const [red, green, blue, alpha] = this.part(field).numbersOf(1, 2, 3, 4);
    return `rgb(${red * 255} ${green * 255} ${blue * 255} / ${alpha})`;
  }
}

function pathOf(shape: Part): Path2D {
  const kind = shape.number(1);
  if (kind !== RECTANGLE && kind !== ELLIPSE) return new Path2D(shape.part(2).text(1));
  const path = new Path2D();
  const [x = 0, y = 0, width = 0, height = 0, radius = 0] = shape.part(kind + 2).numbersOf(1, 2, 3, 4, 5);
  if (kind === ELLIPSE) path.ellipse(x, y, width, height, 0, 0, 2 * Math.PI);
  else path.roundRect(x, y, width, height, radius);
  return path;
}

function shapeOf(shape: Part): Shape {
  const style = shape.part(10);
  return {
    path: pathOf(shape),
    matrix: shape.matrix(11),
    fill: style.colour(1),
    stroke: style.colour(2),
    strokeWidth: style.number(3),
    cap: CAPS[style.number(4)] ?? 'butt',
    join: JOINS[style.number(5)] ?? 'miter',
  };
}

function framesOf(sprite: Part): Frame[] {
  let shapes: Shape[] = [];
  return sprite.parts(2).map(frame => {
    const given = frame.parts(5);
    if (given[0]?.number(1) !== KEEP) shapes = given.map(shapeOf);
    const [width = 0, height = 0] = frame.part(2).numbersOf(3, 4);
    const clip = frame.text(4);
    return {
      alpha: frame.number(1),
      matrix: frame.matrix(3),
      width,
      height,
      shapes,
      ...(clip && { clip: new Path2D(clip) }),
    };
  });
}

export async function readAnimation(file: Blob): Promise<Animation> {
  const content = file.stream().pipeThrough(new DecompressionStream('deflate'));
  const movie = new Part(new Uint8Array(await new Response(content).arrayBuffer()));
  const images = new Map<string, ImageBitmap>();
  for (const entry of movie.parts(3)) images.set(entry.text(1), await createImageBitmap(new Blob([entry.bytes(2)])));
  const size = movie.part(2);
  return {
    width: size.number(1),
    height: size.number(2),
    fps: size.number(3, 20),
    frames: size.number(4),
    sprites: movie.parts(4).map(sprite => ({ image: images.get(sprite.text(1)), frames: framesOf(sprite) })),
  };
}

export function drawFrame(
  context: CanvasRenderingContext2D,
  { sprites, width, height }: Animation,
  index: number,
): void {
  context.clearRect(0, 0, width, height);
  for (const { image, frames } of sprites) {
    const frame = frames[index];
    if (!frame?.alpha) continue;
    context.save();
    context.globalAlpha = frame.alpha;
    context.transform(...(frame.matrix as Parameters<typeof context.transform>));
    if (frame.clip) context.clip(frame.clip);
    if (image) context.drawImage(image, 0, 0, frame.width, frame.height);
    for (const { path, matrix, fill, stroke, strokeWidth, cap, join } of frame.shapes) {
      context.save();
      context.transform(...(matrix as Parameters<typeof context.transform>));
      Object.assign(context, { lineWidth: strokeWidth, lineCap: cap, lineJoin: join });
      if (fill) {
        context.fillStyle = fill;
        context.fill(path);
      }
      if (stroke && strokeWidth) {
        context.strokeStyle = stroke;
        context.stroke(path);
      }
      context.restore();
    }
    context.restore();
  }
}
