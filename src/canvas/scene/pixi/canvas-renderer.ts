import 'pixi.js/unsafe-eval';
import { CanvasTextMetrics, Container, Matrix, Rectangle, TextStyle, Ticker, WebGLRenderer } from 'pixi.js';
import EventEmitter from 'eventemitter3';
import { LabelNode, SpriteNode, type Picture, type SceneNode } from '..';
import type { CanvasRendererLike, ExtractOptions } from '../../contracts/renderer';
import { DEFAULT_RENDERER_BACKGROUND } from '../../defaults';
import { SceneDrawing } from './scene-drawing';
import { isAtHand, textureOf } from './textures';

export interface CanvasRendererOptions {
  width?: number;
  height?: number;
  /** Device pixels for each unit of the page. */
  resolution?: number;
  backgroundColor?: number;
  /** Frames a second at most. */
  maxFPS?: number;
}

/** How much more graphics memory than the view needs may stay. */
const MOST_MEMORY = 1.6;
/** Milliseconds. After a crash or a sleep it takes a second or two. */
const LONGEST_ABSENCE = 10_000;
/** Pixels. */
const LARGEST_SMOOTHED = 4096 * 4096;

interface RendererEvents {
  /** Just before a frame is drawn, with the milliseconds since the last. */
  frame: [number];
  resize: [number, number];
  contextlost: [];
  contextrestored: [];
}

/**
 * Draws the canvases of one page, one at a time: a browser keeps few graphics contexts alive, so all canvases share this
 * one. A frame is drawn only when something on the shown stage has changed.
 */
export class CanvasRenderer extends EventEmitter<RendererEvents> implements CanvasRendererLike {
  static async create(options: CanvasRendererOptions = {}): Promise<CanvasRenderer> {
    // The library's own clock would ask for every frame of the display, also while nothing changes.
    Ticker.system.autoStart = false;
    Ticker.system.stop();
    const renderer = new WebGLRenderer();
    const resolution = options.resolution ?? window.devicePixelRatio;
    await renderer.init({
      width: options.width ?? 800,
      height: options.height ?? 600,
      resolution,
      autoDensity: true,
      antialias: true,
      backgroundColor: options.backgroundColor ?? DEFAULT_RENDERER_BACKGROUND,
      preference: 'webgl',
      // The scene finds out itself what a pointer hits.
      eventFeatures: { move: false, globalMove: false, click: false, wheel: false },
    } as Parameters<WebGLRenderer['init']>[0]);
    return new CanvasRenderer(renderer, 1000 / (options.maxFPS ?? 30));
  }

  readonly view: HTMLCanvasElement;
  #drawings = new Map<SceneNode, SceneDrawing>();
  #shown: SceneDrawing | null = null;
  #frame = 0;
  #dirty = true;
  #lastFrame = 0;
  #observer: ResizeObserver | null = null;
  #empty = new Container();
  #size: { width: number; height: number };
  /** Settles when no large picture is on its way to the graphics card. */
  #bringing: Promise<void> = Promise.resolve();
  /** Settles when the graphics card is back. */
  #absence: Promise<void> | undefined;

  private constructor(
    private readonly renderer: WebGLRenderer,
    private readonly frameTime: number,
  ) {
    super();
    this.view = renderer.canvas as HTMLCanvasElement;
    this.view.style.display = 'block';
    this.#size = { width: renderer.screen.width, height: renderer.screen.height };
    this.view.addEventListener('webglcontextlost', () => this.emit('contextlost'));
    this.view.addEventListener('webglcontextrestored', () => {
      this.emit('contextrestored');
      this.invalidate();
    });
    LabelNode.measure = (text, style) => {
      const { width, height } = CanvasTextMetrics.measureText(
        text || ' ',
        new TextStyle({
          fontSize: style.fontSize,
          fontFamily: style.fontFamily,
          fontWeight: style.fontWeight as '400',
        }),
      );
      return { width, height };
    };
  }

  get width(): number {
    return this.#size.width;
  }
  get height(): number {
    return this.#size.height;
  }
  get resolution(): number {
    return this.renderer.resolution;
  }
  get maxTextureSize(): number {
    return this.renderer.gl.getParameter(this.renderer.gl.MAX_TEXTURE_SIZE) as number;
  }
  get gl(): WebGL2RenderingContext {
    return this.renderer.gl;
  }

  /** Puts the drawing surface into an element of the page and follows its size. */
  attach(host: HTMLElement): void {
    host.append(this.view);
    this.#observer?.disconnect();
    this.#observer = new ResizeObserver(() => this.resize(host.clientWidth, host.clientHeight));
    this.#observer.observe(host);
    this.resize(host.clientWidth, host.clientHeight);
  }

  resize(width: number, height: number): void {
    if (width < 1 || height < 1 || (width === this.width && height === this.height)) return;
    this.#size = { width, height };
    const isBlank = this.#fitMemory();
    this.emit('resize', width, height);
    // At once: a frame later the old picture would show stretched. What stands there already isn't drawn again.
    if (isBlank || this.#dirty) this.renderNow();
  }

  /**
   * New graphics memory takes its time, and panels beside the drawing come and go all the while: a smaller view keeps
   * what it has and shows the upper left part. True when the memory is new, and empty.
   */
  #fitMemory(): boolean {
    const { width, height } = this.#size;
    const { screen } = this.renderer;
    const kept = { width: Math.max(width, screen.width), height: Math.max(height, screen.height) };
    const isMuch = kept.width * kept.height > MOST_MEMORY * width * height;
    const next = isMuch ? this.#size : kept;
    if (next.width === screen.width && next.height === screen.height) return false;
    this.renderer.resize(next.width, next.height);
    return true;
  }

  /** Shows this stage, or nothing. The stages shown before stay ready until they are released. */
  show(stage: SceneNode | null): void {
    if ((this.#shown?.root ?? null) === stage) return;
    this.#shown = stage && (this.#drawings.get(stage) ?? this.#startDrawing(stage));
    this.invalidate();
  }

  /** The drawing follows its stage from now on, also while another one is shown. */
  #startDrawing(stage: SceneNode): SceneDrawing {
    const onReady = () => {
      if (this.#shown === drawing) this.invalidate();
    };
    const bringPicture = (picture: Picture) => this.#bring(picture);
    const drawing = new SceneDrawing(stage, { resolution: this.resolution, onReady, bringPicture });
    stage.observer = drawing;
    this.#drawings.set(stage, drawing);
    return drawing;
  }

  /** Frees what is kept for a stage. */
  release(stage: SceneNode): void {
    if (this.#shown?.root === stage) this.show(null);
    const drawing = this.#drawings.get(stage);
    if (!drawing) return;
    this.#drawings.delete(stage);
    if (stage.observer === drawing) stage.observer = null;
    drawing.destroy();
  }

  invalidate(): void {
    this.#dirty = true;
    if (!this.#frame) this.#frame = requestAnimationFrame(this.#onFrame);
  }

  #onFrame = (now: number) => {
    this.#frame = 0;
    if (now - this.#lastFrame < this.frameTime - 2) {
      this.#frame = requestAnimationFrame(this.#onFrame);
      return;
    }
    this.emit('frame', now - this.#lastFrame);
    this.#lastFrame = now;
    if (this.#dirty) this.renderNow();
  };

  renderNow(): void {
    if (this.renderer.gl.isContextLost()) return;
    this.#dirty = false;
    // Frees what hasn't been drawn for a while.
    Ticker.system.update();
    this.#shown?.update();
    this.renderer.render({ container: this.#shown?.container ?? this.#empty });
  }

  /** Large pictures go to the graphics card one by one: in between, the page does what it's asked for. */
  #bring(picture: Picture): Promise<void> {
    const bring = async () => {
      if (picture.destroyed || isAtHand(picture)) return;
      await picture.decode?.(picture.resource);
      await new Promise(resolve => setTimeout(resolve));
      if (!picture.destroyed && !this.gl.isContextLost()) this.renderer.texture.initSource(textureOf(picture).source);
    };
    this.#bringing = this.#bringing.then(bring).catch((error: unknown) => {
      console.warn('A picture could not be readied:', error);
    });
    return this.#bringing;
  }

  /** Before a picture is taken of this node: what is large comes without holding up the page. */
  async ready(node: SceneNode): Promise<void> {
    const { picture } = node instanceof SpriteNode ? node : {};
    if (picture && !isAtHand(picture)) await this.#bring(picture);
    for (const child of node.children) await this.ready(child);
  }

  /** Waits once: should it never come back, nothing else may wait for it. */
  async untilBack(): Promise<void> {
    if (!this.gl.isContextLost()) return;
    this.#absence ??= new Promise(resolve => {
      setTimeout(resolve, LONGEST_ABSENCE);
      this.once('contextrestored', () => {
        this.#absence = undefined;
        resolve();
      });
    });
    await this.#absence;
  }

  /** Without the graphics card, a picture would be empty: a job would burn nothing there, and cut all the same. */
  #insistOnContext(): void {
    if (this.gl.isContextLost()) throw new Error('The graphics card is away.');
  }

  /** A picture of a node with all that it holds, whether it's on a stage or not. */
  extract(node: SceneNode, { region, resolution = 1, background }: ExtractOptions = {}): HTMLCanvasElement {
    this.#insistOnContext();
    const { x, y, width, height } = region ?? node.getLocalBounds();
    // The library cuts a frame down to whole units, so a unit is made one pixel: the picture shows all of the region.
    const [columns, rows] = [width, height].map(side => Math.max(1, Math.round(side * resolution)));
    const [scaleX, scaleY] = [columns / width, rows / height].map(scale =>
      Number.isFinite(scale) ? scale : resolution,
    );
    const drawing = new SceneDrawing(node, { resolution, passing: true });
    const target = new Container();
    try {
      // Without the node's own place.
      drawing.container.setFromMatrix(new Matrix(scaleX, 0, 0, scaleY, 0, 0));
      target.addChild(drawing.container);
      const picture = this.renderer.extract.pixels({
        target,
        frame: new Rectangle(x * scaleX, y * scaleY, columns, rows),
        resolution: 1,
        clearColor: background === undefined ? [0, 0, 0, 0] : background,
        // Smoothing takes four times the memory, which large photographs would exhaust.
        antialias: columns * rows <= LARGEST_SMOOTHED,
      });
      this.#insistOnContext();
      return toCanvas(picture);
    } finally {
      drawing.destroy();
      target.destroy();
    }
  }

  destroy(): void {
    cancelAnimationFrame(this.#frame);
    this.#observer?.disconnect();
    for (const stage of [...this.#drawings.keys()]) this.release(stage);
    this.removeAllListeners();
    this.renderer.destroy({ removeView: true });
  }
}

/** The device multiplies colours by their opacity; pictures hold them as they are. */
function toCanvas({ pixels, width, height }: { pixels: Uint8ClampedArray; width: number; height: number }) {
  for (let i = 0; i < pixels.length; i += 4) {
    const alpha = pixels[i + 3];
    if (alpha === 0 || alpha === 255) continue;
    for (let channel = i; channel < i + 3; channel++) pixels[channel] = (pixels[channel] * 255) / alpha;
  }
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const picture = new ImageData(pixels as Uint8ClampedArray<ArrayBuffer>, width, height);
  canvas.getContext('2d')!.putImageData(picture, 0, 0);
  return canvas;
}
