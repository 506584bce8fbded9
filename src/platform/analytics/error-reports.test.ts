// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { initSentry, setSentryUser } from './error-reports';

const setUser = vi.hoisted(() => vi.fn());
vi.mock('@sentry/browser', () => ({
  browserTracingIntegration: () => ({}),
  browserProfilingIntegration: () => ({}),
  getDefaultIntegrations: () => [],
  init: () => {},
  setTags: () => {},
  setUser,
}));

it('names the user until he signs out, on whichever page that happens', async () => {
  const tellHost = vi.fn((type: string, _?: unknown) =>
    type === 'setSentryUser' ? undefined : { errorReports: { address: 'http://errors.example' } },
  );
  const logger = { takes: () => false, emit: () => {} };
  Object.assign(window, { HxApi: { logger }, $rpcClient: { sendSync: tellHost } });
  localStorage.setItem('sentry_user', JSON.stringify({ uid: 'ann' }));
  await initSentry();
  expect(setUser).toHaveBeenLastCalledWith({ id: 'ann' });

  setSentryUser({});
  expect(setUser).toHaveBeenLastCalledWith(null);
  expect(tellHost).toHaveBeenLastCalledWith('setSentryUser', {});
  expect(localStorage.getItem('sentry_user')).toBeNull();

  localStorage.setItem('sentry_user', JSON.stringify({ uid: 'bob' }));
  window.dispatchEvent(new StorageEvent('storage', { key: 'sentry_user' }));
  expect(setUser).toHaveBeenLastCalledWith({ id: 'bob' });
});
