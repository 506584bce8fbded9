import { GCodeCamera, type Size } from './gcode-camera';
import type { GCodePath } from './gcode-path';
import { LastPicture, resizeCanvas, type Look } from './last-picture';
import { PathPicture, type Progress } from './path-picture';

/** A picture on the work area, in millimetres. */
export interface Placement {
  image: ImageBitmap;
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Milliseconds of drawing before others get their turn. */
const SLICE = 30;
/** A picture that takes longer shows how it grows, so often. */
const SHOWN_EVERY = 120;

const pause = () => new Promise<void>(done => setTimeout(done));

/**
 * Shows paths and pictures on a canvas. Everything is drawn by the processor into the picture that is there already:
 * no graphics context is needed, and a job of millions of moves holds nobody up.
 */
export class GCodeRenderer {
  readonly camera: GCodeCamera;
  private readonly context: OffscreenCanvasRenderingContext2D;
  private readonly ground: [number, number, number];
  private readonly picture = new PathPicture();
  private placements: Placement[] = [];
  /** Background and placements; nothing while there are no placements. */
  private backdrop?: Uint8ClampedArray;
  private goal: Progress = { task: 0, length: 0 };
  private ratio = 1;
  private showRedLine = true;
  /** What is still to be drawn: more of the picture, or all of it, since it is another one or is seen otherwise. */
  private due: 'nothing' | 'more' | 'all' = 'nothing';
  /** The canvas waits for the whole picture in place of showing how it grows. */
  private isHolding = false;
  private readonly last: LastPicture;
  private running?: Promise<void>;

  constructor(
    private readonly canvas: OffscreenCanvas,
    { size, ratio, bgColor = 0xffffff }: { size: Size; ratio: number; bgColor?: number },
  ) {
    this.context = canvas.getContext('2d', { alpha: false })!;
    this.ground = [bgColor >>> 16, (bgColor >>> 8) & 255, bgColor & 255];
    this.camera = new GCodeCamera(size);
    this.last = new LastPicture(canvas, this.context);
    this.resize(size, ratio);
    // A graphics process that has crashed takes what was shown along.
    canvas.addEventListener('contextrestored', () => {
      this.last.forget();
      this.picture.raster.touch();
      this.changeView();
    });
  }

  resize(size: Size, ratio = this.ratio): void {
    this.camera.size = size;
    this.ratio = ratio;
    this.changeView();
  }

  /** After the camera has moved. */
  changeView(): void {
    this.due = 'all';
    void this.render();
  }

  setContent(paths: GCodePath[], placements = this.placements): void {
    if (placements !== this.placements) {
      for (const { image } of this.placements) if (!placements.some(other => other.image === image)) image.close();
      this.placements = placements;
    }
    this.last.forget();
    this.isHolding = false;
    this.picture.setPaths(paths);
    this.changeView();
  }

  toggleShowRedLine(isShown: boolean): void {
    this.showRedLine = isShown;
    this.picture.raster.touch();
    void this.render();
  }

  setGoal(goal: Progress): void {
    this.goal = goal;
    void this.render();
  }

  /** Settles when the picture is whole. Who asks several times in one turn gets one picture. */
  render(): Promise<void> {
    if (this.due === 'nothing') this.due = 'more';
    this.running ??= this.run().finally(() => (this.running = undefined));
    return this.running;
  }

  private async run(): Promise<void> {
    await undefined;
    let lastShown = performance.now();
    while (this.due !== 'nothing') {
      if (this.due === 'all') this.beginView();
      if (this.picture.setGoal(this.goal) && this.last.isThere) this.isHolding = true;
      if (this.picture.draw(SLICE)) {
        this.due = 'nothing';
        this.isHolding = false;
        this.last.replace();
        this.show();
        return;
      }
      if (!this.isHolding && performance.now() - lastShown > SHOWN_EVERY) {
        this.show();
        lastShown = performance.now();
      }
      await pause();
    }
  }

  private beginView(): void {
    this.due = 'more';
    const { canvas, camera, ratio, last } = this;
    const width = Math.max(1, Math.round(camera.size.width * ratio));
    const height = Math.max(1, Math.round(camera.size.height * ratio));
    const surface = { width, height, ratio, ground: `rgb(${this.ground.join()})` };
    if (last.standIn(this.look, surface)) this.isHolding = true;
    else resizeCanvas(canvas, width, height);
    const { left, top } = camera.origin;
    const distance = camera.maxDistance;
    this.picture.setView({
      width,
      height,
      scale: camera.scale * ratio,
      left: left * ratio,
      top: top * ratio,
      thin: ratio,
      dotAlpha: Math.exp((-camera.height / distance) * Math.max(1, distance / 200)),
    });
    this.backdrop = this.placements.length > 0 ? this.drawBackdrop(width, height) : undefined;
  }

  private drawBackdrop(width: number, height: number): Uint8ClampedArray {
    const { camera, ratio } = this;
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
    context.fillStyle = `rgb(${this.ground.join()})`;
    context.fillRect(0, 0, width, height);
    context.imageSmoothingEnabled = false;
    const { left, top } = camera.origin;
    context.setTransform(camera.scale * ratio, 0, 0, camera.scale * ratio, left * ratio, top * ratio);
    for (const placement of this.placements) {
      context.drawImage(placement.image, placement.x, placement.y, placement.width, placement.height);
    }
    return context.getImageData(0, 0, width, height).data;
  }

  /** Only what has changed. */
  private show(): void {
    const area = this.picture.raster.takeChanged();
    if (area) {
      const image = new ImageData(area.right - area.left, area.bottom - area.top);
      this.picture.raster.show(image.data, area, this.backdrop ?? this.ground, this.showRedLine);
      this.context.putImageData(image, area.left, area.top);
    }
    this.last.note(this.look);
  }

  private get look(): Look {
    return { ...this.camera.origin, scale: this.camera.scale };
  }
}
