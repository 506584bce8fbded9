import { getImageSize } from '../images';
import { decodeAhead, type LoadedPicture } from './decoding';
import type { EffectStep } from './kernels';
import { keepResult } from './latest-results';
import { runStepsInWorker, runStepsOnCopy } from './picture-tasks';
import { getStepsForCopy } from './process-attributes';

/** Milliseconds without a change, after which the whole picture is worked on. */
const REST = 150;
/** A worker may lack memory that is there a moment later. */
const TRIES = 3;

const rest = () => new Promise(resolve => setTimeout(resolve, REST));

/** The element whose picture is adjusted. */
export interface AdjustedElement {
  /** As loaded; nothing when it has gone. */
  getSource(): LoadedPicture | null;
  /** What the source was loaded from, if that is known. */
  getAddress(): string | undefined;
  /** A smaller copy of the source's pixels, once it's there. */
  getCopy(): ImageData | null;
  isOnCanvas(): boolean;
  show(result: LoadedPicture): void;
}

/** Runs a large picture through its steps beside the page. Only those that are wanted last count. */
export class Adjusting {
  #wanted: EffectStep[] | undefined;
  /** Steps that couldn't be done: what is shown lacks them. */
  #missing: EffectStep[] | undefined;
  /** Ends the work on the steps that are wanted. */
  #stop: (() => void) | undefined;
  #running: Promise<void> | undefined;

  constructor(private readonly element: AdjustedElement) {}

  get hasFailed(): boolean {
    return this.#missing !== undefined;
  }

  begin(steps: EffectStep[]): void {
    this.#want(steps);
    this.#running ??= this.#runLatest().finally(() => (this.#running = undefined));
  }

  /** Nobody waits for any steps any more. */
  cancel(): void {
    this.#want(undefined);
  }

  /** Settles when nothing is on its way any more. What couldn't be done is tried again for whoever waits. */
  async untilDone(): Promise<void> {
    if (this.#missing && !this.#running) this.begin(this.#missing);
    await this.#running;
  }

  #want(steps: EffectStep[] | undefined): void {
    this.#wanted = steps;
    this.#missing = undefined;
    this.#stop?.();
    this.#stop = undefined;
  }

  async #runLatest(): Promise<void> {
    let failures = 0;
    for (;;) {
      const steps = this.#wanted;
      const source = this.element.getSource();
      if (!steps || !source) return;
      const isStillWanted = () => this.#wanted === steps && this.element.getSource() === source;
      try {
        const result = steps.length ? await this.#runWhole(source, steps) : source;
        if (this.#wanted === steps && this.element.isOnCanvas()) await decodeAhead(result);
        if (!result || !isStillWanted()) continue;
        this.#wanted = undefined;
        this.element.show(result);
      } catch (error) {
        if (this.#wanted !== steps) continue;
        console.error('The picture could not be adjusted:', error);
        await rest();
        if (++failures < TRIES || this.#wanted !== steps) continue;
        this.#wanted = undefined;
        this.#missing = steps;
      }
    }
  }

  /** Nothing when other steps are wanted before it has begun. */
  async #runWhole(source: LoadedPicture, steps: EffectStep[]): Promise<LoadedPicture | undefined> {
    if (await this.#preview(source, steps)) await rest();
    if (this.#wanted !== steps) return undefined;
    const result = await runStepsInWorker(source, steps, stop => {
      if (this.#wanted === steps) this.#stop = stop;
      else stop();
    });
    if (this.#wanted === steps && this.element.getSource() === source)
      keepResult(this.element.getAddress(), steps, result);
    return result;
  }

  /** While a slider moves, a smaller copy keeps up with it. */
  async #preview(source: LoadedPicture, steps: EffectStep[]): Promise<boolean> {
    const copy = this.element.getCopy();
    const rough = copy && getStepsForCopy(steps, copy.width / getImageSize(source).width);
    if (!rough) return false;
    const result = await runStepsOnCopy(copy, rough);
    if (this.#wanted && this.element.getSource() === source) this.element.show(result);
    return true;
  }
}
