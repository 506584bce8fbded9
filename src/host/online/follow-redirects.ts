const MOST_REDIRECTS = 20;
const REDIRECTS = new Set([301, 302, 303, 307, 308]);
/** What a stranger may hear as well: the others may hold the user's login. */
const HARMLESS = new Set(['accept', 'content-type']);

/** The same service, or the same one behind a safer connection. */
const isSameService = (from: URL, to: URL) =>
  from.host === to.host && (from.protocol === to.protocol || to.protocol === 'https:');

/** As in browsers: 303 sends everybody to look at a result; 301 and 302 do so only after a POST. */
const becomesGet = (status: number, method = 'GET') =>
  (status === 303 && method !== 'GET' && method !== 'HEAD') || (status < 303 && method === 'POST');

/** Goes where the service sends us; by itself, `fetch` would take the user's login along to anybody. */
export async function follow(url: URL, request: RequestInit & { headers: Headers }, redirects = 0): Promise<Response> {
  const response = await fetch(url, { ...request, redirect: 'manual' });
  const place = REDIRECTS.has(response.status) && response.headers.get('location');
  if (!place) return response;
  await response.body?.cancel();
  const next = new URL(place, url);
  if (redirects === MOST_REDIRECTS || !/^https?:$/.test(next.protocol)) throw new Error(`No answer at ${url.href}`);
  const headers = new Headers([...request.headers].filter(([name]) => isSameService(url, next) || HARMLESS.has(name)));
  if (!becomesGet(response.status, request.method)) return follow(next, { ...request, headers }, redirects + 1);
  headers.delete('content-type');
  return follow(next, { ...request, headers, method: 'GET', body: undefined }, redirects + 1);
}
