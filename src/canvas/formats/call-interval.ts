const lastCalls = new Map<string, number>();

/** Warns when a costly operation runs again soon after its last call, on whichever canvas. */
export function warnOfRepeatedCall(name: string, interval: number): void {
  const now = Date.now();
  const elapsed = now - (lastCalls.get(name) ?? -Infinity);
  lastCalls.set(name, now);
  if (elapsed < interval)
    console.warn(`Function executed 【${name}】 again after ${elapsed}ms, less than ${interval}ms.`);
}
