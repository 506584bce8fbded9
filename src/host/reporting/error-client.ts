/*
 * Sets up error reporting on Sentry's core package, with `fetch` as the transport. The service
 * settings become a DSN, the DSN configures a client, and the client is made current, so that the
 * functions of the returned `core` module report through it.
 */
import packageJson from '../../../package.json';

export interface ErrorService {
  address?: string;
  publicKey?: string;
  project?: string;
}

const LEFT_OUT = ['Net', 'Http', 'RequestData', 'NodeFetch'];

const dsnOf = ({ address = '', publicKey = '', project = '2' }: ErrorService) => {
  const { protocol, host, pathname } = new URL(address);
  return `${protocol}//${publicKey}@${host}${pathname.replace(/\/$/, '')}/${project}`;
};

/** Loaded only when there is a service to report to. */
export const createErrorClient = async (service: ErrorService): Promise<typeof import('@sentry/core')> => {
  const [core, { ServerRuntimeClient, nodeStackLineParser }] = await Promise.all([
    import('@sentry/core'),
    import('@sentry/core/server'),
  ]);
  const send = (options: Parameters<typeof core.createTransport>[0] & { url: string }) =>
    core.createTransport(options, async ({ body }) => {
      const { status, headers } = await fetch(options.url, {
        method: 'POST',
        body: body as string | Uint8Array<ArrayBuffer>,
      });
      // The transport reads the status and these two headers to hold back further reports while
      // the service limits them.
      return {
        statusCode: status,
        headers: {
          'retry-after': headers.get('retry-after'),
          'x-sentry-rate-limits': headers.get('x-sentry-rate-limits'),
        },
      };
    });
  const integrations = [
    core.eventFiltersIntegration(),
    core.functionToStringIntegration(),
    core.linkedErrorsIntegration(),
    core.dedupeIntegration(),
  ];
  const client = new ServerRuntimeClient({
    dsn: dsnOf(service),
    debug: false,
    release: packageJson.version,
    environment: 'production',
    maxBreadcrumbs: 100,
    maxValueLength: 1000,
    normalizeDepth: 5,
    normalizeMaxBreadth: 20,
    tracesSampleRate: 1,
    integrations: integrations.filter(({ name }) => !LEFT_OUT.includes(name)),
    stackParser: core.createStackParser(nodeStackLineParser()),
    transport: send,
    platform: 'node',
    runtime: { name: 'node', version: process.version },
  });
  // The functions of `core` look up the current client on each call, so without this line they
  // would report nothing.
  core.setCurrentClient(client);
  client.init();
  return core;
};
