// @vitest-environment happy-dom
// @vitest-environment-options { "url": "http://common.loomwork.localhost/", "settings": { "disableIframePageLoading": true } }
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { PassportClient } from './passport-client';

const PAGE = 'https://account.example/passport/';
const sent: any[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  const account = { prod: { us: { page: PAGE, api: 'https://account.example' } } };
  // Answers every request with code 0, which the account requests take as success.
  const invoke = (_: string, request: unknown) => {
    sent.push(request);
    const body = new TextEncoder().encode('{"code":0,"data":{"uid":"u"}}');
    return Promise.resolve({ status: 200, headers: {}, body });
  };
  Object.assign(window, { $rpcClient: { sendSync: () => ({ account }), invoke } });
});
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
  sent.length = 0;
});

/**
 * The token lies in a cookie that outlives a client, so it is cleared here; otherwise one test
 * could start with another's token.
 */
const create = (mode: 'win' | 'page' = 'win') => {
  const client = new PassportClient({ domainSpace: 'qarro', platform: 'loomwork', mode, area: 'us', lang: 'en' });
  client.token = '';
  return client;
};
/**
 * Dispatching runs the listeners at once, so a test can check the outcome on the next line.
 */
const say = (data: unknown, origin = 'https://account.example') =>
  window.dispatchEvent(new MessageEvent('message', { data, origin }));
const sayLogin = (token: string, origin?: string) =>
  say({ source: 'tenvik-passport', payload: { type: 'login', token } }, origin);
const modals = () => document.querySelectorAll('#passport-modal-container').length;

describe('signing in', () => {
  it('shows the login pages once and takes the token from them alone', () => {
    const client = create();
    const done = vi.fn();
    client.openModal(done);
    // The second call replaces the first one's listener and finds the modal open, hence one modal
    // and one call of `done`.
    client.openModal(done);
    expect(modals()).toBe(1);
    expect(document.querySelector('iframe')!.src).toContain(`${PAGE}en/login?platform=loomwork&redirect=http`);
    // A well-formed login from another origin changes neither token nor modal.
    sayLogin('STOLEN', 'https://other.example');
    expect([client.token, modals()]).toEqual(['', 1]);
    sayLogin('T');
    expect([client.token, modals()]).toEqual(['T', 0]);
    expect(done).toHaveBeenCalledExactlyOnceWith({ type: 'login', token: 'T' });
  });

  it('keeps the token when a login brings none', () => {
    const client = create();
    client.token = 'T';
    client.openModal();
    // An empty token still ends the login and closes the modal, but doesn't reach the token's
    // setter.
    sayLogin('');
    expect([client.token, modals()]).toEqual(['T', 0]);
  });

  // 300 lies below the least height and is raised to 520; the content gets 10 pixels more than the
  // frame, so 530 and 710.
  it.each([
    [300, '520px', '530px'],
    [700, '700px', '710px'],
  ])('gives a page of %i pixels its height', (payload, frame, content) => {
    create().openModal();
    say({ action: 'win-height-change', payload });
    expect(document.querySelector('iframe')!.style.height).toBe(frame);
    expect(document.querySelector<HTMLElement>('.passport-modal__content')!.style.height).toBe(content);
  });
});

describe('the profile question', () => {
  it('tells whose the token is', async () => {
    const client = create();
    client.token = 'T';
    const answer = client.checkAuthByProfile();
    // The action names the right token, so it is the origin alone that rules this answer out.
    say({ action: 'profile-settings-ut-cb-T', ut: 'X' }, 'https://other.example');
    say({ action: 'profile-settings-ut-cb-T', ut: 'T', userInfo: { uid: 'u' } });
    expect(await answer).toEqual({ ut: 'T', userInfo: { uid: 'u' } });
    expect(document.querySelector('iframe')).toBeNull();
  });

  it('ends without an answer', async () => {
    const answer = create().checkAuthByProfile();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await answer).toEqual({ ut: '', userInfo: {}, msg: 'Receive messages timeout' });
  });
});

it('signs out at once and tells the service with the old token', async () => {
  const client = create();
  await expect(client.logout()).rejects.toThrow('utoken is empty.');
  client.token = 'T';
  const left = client.logout();
  // Checked before the request is awaited: the token is emptied in the call itself.
  expect(client.token).toBe('');
  await left;
  // One entry only: the first logout, without a token, was rejected before it sent anything.
  expect(sent).toMatchObject([{ url: 'https://account.example/user/logout', headers: { utoken: 'T' } }]);
});
