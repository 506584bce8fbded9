const escapePattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** A parameter of an address, also of the query behind its "#". Names match in any case. */
export function getUrlParamByKey(url: string, key: string): string | null {
  const pattern = new RegExp(`[?&]${escapePattern(key)}=([^&#]*)`, 'i');
  const [front = '', ...back] = url.split('#');
  const found = pattern.exec(front) ?? pattern.exec(back.join('#'));
  if (!found) return null;
  try {
    return decodeURIComponent(found[1]);
  } catch (error) {
    console.error('URL参数解析错误:', error);
    return null;
  }
}

/** Sets parameters of an address. Values are put in as they stand; empty ones are skipped. */
export function addParamsToUrl(url: string, params: Record<string, string | number | null | undefined>): string {
  const [address = '', ...hash] = url.split('#');
  let result = address;
  for (const [key, value] of Object.entries(params)) {
    if (value === undefined || value === null || value === '') continue;
    const pattern = new RegExp(`([?&]${escapePattern(key)}=)[^&]*`, 'i');
    if (pattern.test(result)) result = result.replace(pattern, (_, start: string) => start + value);
    else result += `${result.includes('?') ? '&' : '?'}${key}=${value}`;
  }
  return [result, ...hash].join('#');
}

/** Asks the object storage for a smaller or converted copy of a picture. */
export function getOssProcessedImage(url: string, resize?: string, format?: string): string {
  if (!url.includes('https') || (!resize && !format)) return url;
  const resizing = resize ? `/resize,${resize},limit_0` : '';
  const converting = format ? `/interlace,1/format,${format}` : '';
  return `${url}?x-oss-process=image${resizing}${converting}`;
}

/** An id as one step of a service's path. Links and files name ids, too: none may lead to another question. */
export function pathStep(id: unknown): string {
  const step = encodeURIComponent(String(id));
  if (/^\.\.?$/.test(step)) throw new Error(`"${step}" is no id.`);
  return step;
}
