import EventEmitter from 'eventemitter3';
import type { CanvasRendererLike, ExtractOptions } from '../contracts';
import type { SceneNode } from '../scene';
import type { CanvasStage } from '../tools/view/canvas-stage';
import type { CanvasInteractionManager } from '../tools/input/canvas-interaction-manager';

export interface AppConfig {
  width?: number;
  height?: number;
  backgroundColor?: number;
  resolution?: number;
  /** The element whose size the canvas follows. */
  resizeTo?: HTMLElement;
  /** Image tiled behind everything. */
  backdrop?: string;
  [key: string]: unknown;
}

/** Which canvas a shared renderer shows now. */
const shownBy = new WeakMap<CanvasRendererLike, CanvasApp>();

/**
 * One canvas's share of the page's renderer: its stage, its place in the page (`view`) and its size. Starting it puts
 * the renderer into its view; whoever was shown before stops being drawn. Emits "resize" (width, height).
 */
export class CanvasApp extends EventEmitter {
  readonly screen: { width: number; height: number };
  /** Put it into the page; it fills its parent. */
  readonly view: HTMLElement | null;
  readonly cursorStyles: Record<string, string> = {};
  running = false;
  #resizeTo: HTMLElement | null = null;
  #sizeObserver: ResizeObserver | null = null;

  constructor(
    readonly stage: CanvasStage,
    readonly interaction: CanvasInteractionManager,
    public renderer: CanvasRendererLike | null,
    config: AppConfig,
  ) {
    super();
    this.screen = { width: config.width ?? 800, height: config.height ?? 600 };
    this.view = typeof document === 'undefined' ? null : document.createElement('div');
    if (this.view) {
      Object.assign(this.view.style, { width: '100%', height: '100%', overflow: 'hidden', touchAction: 'none' });
      interaction.attach(this.view);
    }
    this.resizeTo = config.resizeTo ?? this.view;
    interaction.root = stage;
    interaction.onCursor = cursor => {
      if (this.view) this.view.style.cursor = this.cursorStyles[cursor] ?? cursor;
    };
  }

  start(): void {
    this.running = true;
    if (!this.renderer) return;
    const before = shownBy.get(this.renderer);
    if (before && before !== this) before.running = false;
    shownBy.set(this.renderer, this);
    if (this.view) this.renderer.attach(this.view);
    this.renderer.show(this.stage);
  }

  stop(): void {
    this.running = false;
    if (!this.renderer || shownBy.get(this.renderer) !== this) return;
    shownBy.delete(this.renderer);
    this.renderer.show(null);
  }

  /** From its next start on, the canvas is drawn by another one. */
  changeRenderer(renderer: CanvasRendererLike): void {
    this.stop();
    this.renderer?.release(this.stage);
    this.renderer = renderer;
  }

  /** The element whose size the canvas follows: its own place in the page, unless another one is set. */
  get resizeTo(): HTMLElement | null {
    return this.#resizeTo;
  }
  set resizeTo(element: HTMLElement | null) {
    this.#sizeObserver?.disconnect();
    this.#resizeTo = element;
    if (!element || typeof ResizeObserver === 'undefined') return;
    this.#sizeObserver = new ResizeObserver(() => this.queueResize());
    this.#sizeObserver.observe(element);
    this.queueResize();
  }

  /** Takes over the size of `resizeTo` at once. A hidden element keeps the size that the canvas has. */
  queueResize(): void {
    const element = this.#resizeTo;
    if (element?.clientWidth && element.clientHeight) this.resize(element.clientWidth, element.clientHeight);
  }

  resize(width: number, height: number): void {
    if (width === this.screen.width && height === this.screen.height) return;
    this.screen.width = width;
    this.screen.height = height;
    this.emit('resize', width, height);
  }

  /** Draws a node into a canvas of its own. */
  extract(node: SceneNode, options?: ExtractOptions): HTMLCanvasElement {
    if (!this.renderer) throw new Error('This canvas has no renderer to draw with.');
    return this.renderer.extract(node, options);
  }

  /** The page's renderer lives on: other canvases use it. */
  destroy(): void {
    this.stop();
    this.renderer?.release(this.stage);
    this.#sizeObserver?.disconnect();
    this.interaction.destroy();
    this.stage.destroy();
    this.view?.remove();
    this.removeAllListeners();
  }
}
