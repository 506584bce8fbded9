import type { ServiceAnswer, ServiceRequest } from '@/protocol/services';

const running = new Map<string, AbortController>();

/** Asks an online service for a page, which couldn't read the answer itself. Failures are answers, too. */
export async function sendServiceRequest(request: ServiceRequest): Promise<ServiceAnswer> {
  const { id, url, method, headers, body, timeout = 0 } = request;
  if (!/^https?:\/\//i.test(url)) return { failure: { code: 'ERR_NETWORK', message: 'Network Error' } };
  const controller = new AbortController();
  let isLate = false;
  const expire = () => {
    isLate = true;
    controller.abort();
  };
  const timer = timeout > 0 ? setTimeout(expire, timeout) : undefined;
  running.set(id, controller);
  try {
    const response = await fetch(url, { method, headers, body, signal: controller.signal });
    const bytes = new Uint8Array(await response.arrayBuffer());
    return { status: response.status, headers: Object.fromEntries(response.headers), body: bytes };
  } catch {
    if (isLate) return { failure: { code: 'ECONNABORTED', message: `timeout of ${timeout}ms exceeded` } };
    if (controller.signal.aborted) return { failure: { code: 'ERR_CANCELED', message: 'canceled' } };
    return { failure: { code: 'ERR_NETWORK', message: 'Network Error' } };
  } finally {
    clearTimeout(timer);
    running.delete(id);
  }
}

export function cancelServiceRequest(id: string): void {
  running.get(id)?.abort();
}

export function cancelServiceRequests(): void {
  for (const controller of running.values()) controller.abort();
}
