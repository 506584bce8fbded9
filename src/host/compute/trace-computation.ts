import type { ComputationRequest } from '@/protocol/host-channels';

/** Begins a part of a trace. */
export type StartSpan = (options: { name: string; attributes: Record<string, string | number | boolean> }) => {
  end(): void;
};

/** What of a request a trace can hold. */
const attributesOf = (payload: object = {}) =>
  Object.fromEntries(
    Object.entries(payload).filter(([, value]) => ['string', 'number', 'boolean'].includes(typeof value)),
  ) as Record<string, string | number | boolean>;

/** To be ended with the computation. */
export const traceComputation = (startSpan: StartSpan | undefined, { method, payload }: ComputationRequest) =>
  startSpan?.({ name: `app:main:kvq:${method}:${payload?.action ?? ''}`, attributes: attributesOf(payload) });
