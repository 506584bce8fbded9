import type { RpcClient } from '@/bridge/types';
import { pageGlobals } from '../get-bridge';
import { logger } from '../logger';
import { getServiceSettings } from '../services/service-settings';
import { getJsonFromLocalStorage } from '../settings';

type ErrorClient = typeof import('@sentry/browser');
type SpanOptions = Parameters<ErrorClient['startInactiveSpan']>[0];
type Span = ReturnType<ErrorClient['startInactiveSpan']>;

const OPTIONS_KEY = 'sentryInitOptions';
const TAGS_KEY = 'sentry_tags';
const USER_KEY = 'sentry_user';

export interface ReportedUser {
  uid?: string;
  email?: string;
  userName?: string;
}

let client: ErrorClient | undefined;

const getDsn = (): string | undefined => {
  const { address, publicKey = '', project = '2' } = getServiceSettings().errorReports ?? {};
  if (!address || !URL.canParse(address)) return undefined;
  const { protocol, host, pathname } = new URL(address);
  return `${protocol}//${publicKey}@${host}${pathname.replace(/\/$/, '')}/${project}`;
};

const reportFailure = (reason: unknown) => {
  console.warn('=> Sentry error', reason);
  client?.captureException(reason);
};

/** Starts reporting errors, when the deployment names a service for them. */
export async function initSentry(): Promise<void> {
  window.addEventListener('error', event => reportFailure(event.error ?? event.message));
  window.addEventListener('unhandledrejection', event => reportFailure(event.reason));
  const dsn = getDsn();
  if (!dsn) return;
  try {
    const loaded = await import('@sentry/browser');
    const given = getJsonFromLocalStorage<Record<string, unknown>>(OPTIONS_KEY) ?? {};
    const integrations: ReturnType<ErrorClient['getDefaultIntegrations']> = [
      loaded.browserTracingIntegration(),
      loaded.browserProfilingIntegration(),
    ];
    if (Number(given.replaysSessionSampleRate) > 0)
      // What users type stays with them.
      integrations.push(
        loaded.replayIntegration({ maskAllText: false, maskAllInputs: true, collectFonts: false } as object),
      );
    loaded.init({
      dsn,
      environment: 'production',
      maxBreadcrumbs: 100,
      maxValueLength: 1024,
      normalizeDepth: 5,
      normalizeMaxBreadth: 20,
      tracesSampleRate: 1,
      profileSessionSampleRate: 0.1,
      profileLifecycle: 'trace',
      defaultIntegrations: loaded.getDefaultIntegrations({}).filter(({ name }) => name !== 'Breadcrumbs'),
      integrations,
      ...given,
    });
    client = loaded;
    client.setTags(getJsonFromLocalStorage<Record<string, string>>(TAGS_KEY) ?? {});
    restoreUser();
    // Signing in and out happens on another page.
    window.addEventListener('storage', ({ key }) => key === USER_KEY && restoreUser());
  } catch (error) {
    logger.error('=> error reports can’t start', error);
  }
}

const tellHost = (tell: (host: RpcClient) => void) => {
  try {
    if (pageGlobals.$rpcClient) tell(pageGlobals.$rpcClient);
  } catch (error) {
    logger.debug('=> error reports of the host', error);
  }
};

const restoreUser = () => {
  const { uid, email, userName } = getJsonFromLocalStorage<ReportedUser>(USER_KEY) ?? {};
  client?.setUser(uid || email || userName ? { id: uid, email, username: userName } : null);
};

/** Whose errors these are, here, in the host and on all pages, until somebody else is named. An empty user is nobody. */
export function setSentryUser({ uid, email, userName }: ReportedUser): void {
  if (uid || email || userName) localStorage.setItem(USER_KEY, JSON.stringify({ uid, email, userName }));
  else localStorage.removeItem(USER_KEY);
  restoreUser();
  tellHost(host => host.sendSync('setSentryUser', { id: uid, email, username: userName }));
}

export function setSentryTags(tags: Record<string, string | undefined>): void {
  client?.setTags(tags);
  tellHost(host => host.sendSync('setSentryTags', tags));
  localStorage.setItem(TAGS_KEY, JSON.stringify({ ...getJsonFromLocalStorage<object>(TAGS_KEY), ...tags }));
}

export function captureMessage(text: string, details: { extra?: Record<string, unknown>; level?: string } = {}): void {
  client?.captureMessage(text, details as Parameters<ErrorClient['captureMessage']>[1]);
}

export type TraceSpan = Pick<Span, 'end' | 'setAttributes'>;

const idleSpan: TraceSpan = { end: () => {}, setAttributes: () => idleSpan as Span };

/** Measures something until `end()` is called. */
export function startInactiveSpanSentry(options: SpanOptions): TraceSpan {
  return client?.startInactiveSpan({ op: 'app:renderer:customEvents', ...options }) ?? idleSpan;
}
