/** How a drawing is seen: where its origin lies in the view, and how many pixels a millimetre has. */
export interface Look {
  left: number;
  top: number;
  scale: number;
}

interface Surface {
  width: number;
  height: number;
  /** Canvas pixels for one of the view. */
  ratio: number;
  /** A CSS colour. */
  ground: string;
}

/** The last whole picture of a canvas, which stands in for the next one until that is ready. */
export class LastPicture {
  /** How the drawing on the canvas is seen; nothing before there is one. */
  private shown?: Look;
  private copy?: Look & { picture: OffscreenCanvas };

  constructor(
    private readonly canvas: OffscreenCanvas,
    private readonly context: OffscreenCanvasRenderingContext2D,
  ) {}

  get isThere(): boolean {
    return this.shown !== undefined;
  }

  /** The canvas shows the drawing, or as much of it as is ready. */
  note(look: Look): void {
    this.shown = look;
  }

  /** The canvas shows a whole picture again. */
  replace(): void {
    this.copy = undefined;
  }

  /** What was shown is no likeness of what comes. */
  forget(): void {
    this.copy = this.shown = undefined;
  }

  /** Moves and scales it to where the drawing is seen now, on a canvas that may have another size. False without one. */
  standIn(now: Look, { width, height, ratio, ground }: Surface): boolean {
    if (!this.shown) return false;
    const { canvas, context } = this;
    this.copy ??= { ...this.shown, picture: this.copyCanvas() };
    resizeCanvas(canvas, width, height);
    const { picture, left, top, scale } = this.copy;
    const factor = now.scale / scale;
    context.fillStyle = ground;
    context.fillRect(0, 0, width, height);
    context.drawImage(
      picture,
      (now.left - left * factor) * ratio,
      (now.top - top * factor) * ratio,
      picture.width * factor,
      picture.height * factor,
    );
    return true;
  }

  private copyCanvas(): OffscreenCanvas {
    const copy = new OffscreenCanvas(this.canvas.width, this.canvas.height);
    copy.getContext('2d')!.drawImage(this.canvas, 0, 0);
    return copy;
  }
}

/** A canvas that gets a size is empty, even when it has that size already. */
export function resizeCanvas(canvas: OffscreenCanvas, width: number, height: number): void {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
}
