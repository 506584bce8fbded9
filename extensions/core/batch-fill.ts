import { markRaw } from 'vue';
import { whyNoPicture } from './camera';
import type { MachineExtension } from './machine-extension';
import BatchFillNet from './ui/batch-fill.vue';

const LOCAL = 'LOCAL';

/**
 * Puts the design that lies on one piece onto all others that look like it. The page finds them in the camera's picture,
 * so there is no second way that would need a network.
 */
export class BatchFill {
  readonly localName = LOCAL;
  readonly mode = LOCAL;
  readonly isOnlyLocal = true;
  readonly ui = markRaw({ BatchFillNet });
  private running?: AbortController;

  constructor(private readonly ext: MachineExtension) {}

  get isFillIng(): boolean {
    return this.running !== undefined;
  }
  changeMode(): string {
    return this.mode;
  }
  cancel(): void {
    this.running?.abort();
  }

  /** Answers the text that tells why nothing has come, and false when it was called off. */
  async fill(): Promise<string | false | undefined> {
    const { camera, contexts, instanceId } = this.ext;
    const { appContext, deviceContext } = contexts;
    const running = (this.running = new AbortController());
    const { signal } = running;
    try {
      const { canvasId } = appContext;
      const { hasBackground, backgroundEnabled } = appContext.backGroundInfo;
      if (!hasBackground) await camera.refreshBackground(instanceId);
      else if (!backgroundEnabled) appContext.updateBackVisible(true);
      // Whoever has gone to another canvas meanwhile wants no copies of what is selected there.
      if (canvasId !== appContext.canvasId) return false;
      const copies = signal.aborted ? [] : await appContext.shapeMatch(signal);
      if (signal.aborted) return false;
      return copies.length ? undefined : 'ext.camera.none_alike';
    } catch (error) {
      if (signal.aborted) return false;
      deviceContext.logger.error('=> batch fill', error);
      return whyNoPicture(error as Error);
    } finally {
      // Whoever has called it off may have begun anew.
      if (this.running === running) this.running = undefined;
    }
  }
}
