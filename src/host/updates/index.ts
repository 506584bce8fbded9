import type { RequestServer } from '../request-server';

/** Brings device extensions or language packs up to date before the first page opens. */
export type ResourceUpdate = () => Promise<unknown>;

/** Run side by side at the start. A failing one doesn't stop the others, nor the start. */
export const resourceUpdates: ResourceUpdate[] = [];

/** There is no update service yet, so a check finds nothing newer. */
export const registerUpdates = ({ ipc }: { ipc: RequestServer }): void =>
  ipc.injectIPCHandler({ CheckUpdate: () => undefined });
