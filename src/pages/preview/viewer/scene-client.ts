/*
 * Puts a canvas into a container, hands the drawing on it to a worker and sends requests there.
 * The constructor sends `open` before a caller can use `tell` or `ask`. Names, arguments and
 * results are derived from the worker's handlers, so a change there shows up here as a type error.
 */
import { WorkerBasic } from '@/workers/worker-basic';
import type { Size } from '../scene/gcode-camera';
import type { SceneEvent, SceneHandlers } from '../scene/scene-worker';

/**
 * None or one argument, as the handler has it: `tell('play')` takes no data, `tell('resize', …)`
 * can't go without.
 */
type Argument<Name extends keyof SceneHandlers> = Parameters<SceneHandlers[Name]> extends [infer Data] ? [Data] : [];

const createSceneWorker = () =>
  new Worker(new URL('../scene/scene-worker.ts', import.meta.url), { type: 'module', name: 'G-code viewer' });

const BACKGROUND = 0xf7f9fb;
const sizeOf = ({ clientWidth, clientHeight }: HTMLElement): Size => ({ width: clientWidth, height: clientHeight });

/**
 * The scene lives in a worker, which reads, draws and plays: this page shares its thread with the buttons that stop a
 * machine.
 */
export class SceneClient {
  private readonly worker = new WorkerBasic(createSceneWorker);
  private readonly canvas = document.createElement('canvas');

  constructor(
    private readonly container: HTMLElement,
    listen: (event: SceneEvent) => void,
  ) {
    this.worker.on('message', listen);
    container.prepend(this.canvas);
    // Works once for a canvas, and the page can't draw on it afterwards, so every client makes its
    // own.
    const canvas = this.canvas.transferControlToOffscreen();
    const data = { canvas, size: sizeOf(container), ratio: devicePixelRatio, bgColor: BACKGROUND };
    void this.worker.request({ type: 'open', data, transfer: [canvas] });
  }

  /** Failures of what nobody waits for are in the log. */
  tell<Name extends keyof SceneHandlers>(type: Name, ...[data = {}]: Argument<Name>): void {
    this.worker.request({ type, data }).catch(() => {});
  }

  /**
   * Unlike with `tell`, a failure reaches the caller.
   */
  ask<Name extends keyof SceneHandlers>(
    type: Name,
    data: Argument<Name>[0],
    transfer: Transferable[] = [],
  ): Promise<Awaited<ReturnType<SceneHandlers[Name]>>> {
    return this.worker.request({ type, data, transfer });
  }

  resize(): void {
    this.tell('resize', { size: sizeOf(this.container), ratio: devicePixelRatio });
  }

  dispose(): void {
    this.worker.destroy();
    this.canvas.remove();
  }
}
