import { sendHttp, TransportError, type HttpConfig } from '@/platform/services/http';

const DEFAULTS: HttpConfig = { timeout: 30000, headers: { 'content-type': 'application/json;charset=UTF-8' } };

type Call = (path: string, ...rest: any[]) => Promise<any>;

/** Puts parameters in the place of `:name` in a path; those are no longer part of the query. */
function fillPath({ url = '', params = {}, ...config }: HttpConfig): HttpConfig {
  const left = { ...params };
  const filled = url.replace(/:([^{:&/|_}]+)/g, (whole, name: string) => {
    if (!Object.hasOwn(params, name)) return whole;
    delete left[name];
    return encodeURIComponent(String(params[name]));
  });
  return { ...config, url: filled, params: left };
}

/** Requests to the account service: they give the answer's payload, or reject with the whole answer. */
class QRequest {
  constructor(private readonly defaults: HttpConfig = DEFAULTS) {}

  async request<Result = any>(config: HttpConfig): Promise<Result> {
    const headers = { ...this.defaults.headers, ...config.headers };
    const { status, data } = await sendHttp(fillPath({ ...this.defaults, ...config, headers })).catch(
      (error: TransportError) => {
        if (typeof error.response?.data === 'object' && error.response.data) throw error.response.data;
        throw error;
      },
    );
    if (typeof data !== 'object' || !data)
      throw new TransportError('The service gave no answer that can be read.', 'ERR_BAD_RESPONSE');
    if (status === 200 && data.code === 0) return data.data as Result;
    throw data;
  }

  /** Makes a function of each "path METHOD": with a body where the method has one. */
  apis<Name extends string>(table: Record<Name, string>): Record<Name, (...args: any[]) => Promise<any>> {
    const make = (entry: string) => {
      const [url, method = 'GET'] = entry.split(' ');
      const hasBody = ['POST', 'PUT', 'PATCH'].includes(method.toUpperCase());
      const call: Call = (base, ...rest) => {
        const [data, options] = hasBody ? rest : [undefined, rest[0]];
        return this.request({ ...(options as HttpConfig), url: base + url, method, data });
      };
      return call;
    };
    return Object.fromEntries(Object.entries<string>(table).map(([name, entry]) => [name, make(entry)])) as never;
  }
}

export const accountRequest = new QRequest();
