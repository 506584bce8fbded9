// @vitest-environment happy-dom
import { afterEach, describe, expect, it, vi } from 'vitest';
import { checkLogin } from './check-login';
import { EventManager, ofWebPage, registerMessageFrame } from './event-manager';
import { routeViewEvent } from './view-messages';

const say = (data: unknown, extra: Partial<MessageEventInit> = {}) =>
  window.dispatchEvent(new MessageEvent('message', { data, source: window, ...extra } as MessageEventInit));

afterEach(() => {
  Reflect.deleteProperty(window, 'HxApi');
  EventManager.getInstance().dispose();
});

describe('routeViewEvent', () => {
  it.each([
    ['GetUserInfo', 'COMMON_VIEW:GetUserInfo'],
    ['LoginResult', 'PROJECT_VIEW:LoginResult'],
    ['ShowTabContextMenu', 'MAIN_PROCESS:ShowTabContextMenu'],
    ['QuitApp', 'MAIN_PROCESS:QuitApp'],
    ['learning-complete', 'HOME_VIEW:learning-complete'],
    ['OpenEmbedPage', 'COMMON_VIEW:OpenEmbedPage'],
    ['toString', ':toString'],
  ])('sends %s to %s', (name, target) => expect(routeViewEvent(name)).toBe(target));
});

describe('EventManager', () => {
  it('dispatches by the first name and answers on the port', async () => {
    const handler = vi.fn((data: { value: number }) => data.value + 1);
    EventManager.getInstance().registerActionHandler('add', handler);
    EventManager.getInstance().registerActionHandler('other', () => 0);
    const port = { postMessage: vi.fn() };
    say({ action: 'add', type: 'other', value: 1 }, { ports: [port as unknown as MessagePort] });
    await vi.waitFor(() => expect(port.postMessage).toHaveBeenCalledWith(2));
  });

  it('answers with an error when the handler fails, so that the asker learns of it', async () => {
    EventManager.getInstance().registerActionHandlers({ GetCurrentTabId: () => Promise.reject(new Error('no tabs')) });
    const port = { postMessage: vi.fn() };
    say({ eventName: 'GetCurrentTabId' }, { ports: [port as unknown as MessagePort] });
    await vi.waitFor(() => expect(port.postMessage).toHaveBeenCalledWith(new Error('no tabs')));
  });

  it('does not listen to strangers', () => {
    const handler = vi.fn();
    EventManager.getInstance().registerActionHandler('add', handler);
    say({ action: 'add' }, { source: {} as Window, origin: 'https://elsewhere.example' });
    expect(handler).not.toHaveBeenCalled();
  });

  it('hears a web page that is shown only where a line says so', () => {
    const [login, command] = [vi.fn(), vi.fn()];
    EventManager.getInstance().registerActionHandlers({ LoginResult: login, webCommandOpenImage: ofWebPage(command) });
    const frame = {} as Window;
    const forget = registerMessageFrame(() => frame, 'https://designs.example');
    for (const eventName of ['LoginResult', 'webCommandOpenImage']) {
      say({ eventName }, { source: frame, origin: 'https://designs.example' });
      say({ eventName });
    }
    forget();
    expect(login).toHaveBeenCalledOnce();
    expect(command).toHaveBeenCalledOnce();
    expect(login.mock.lastCall?.[2]).toBe('view');
    expect(command.mock.lastCall?.[2]).toBe('registered');
  });

  it('lets all areas hear a message, also when one fails, and answers what the last one says', async () => {
    const first = () => Promise.reject(new Error('no tabs'));
    EventManager.getInstance().registerActionHandlers({ GetCurrentTabId: first }, { GetCurrentTabId: () => 'tab' });
    const port = { postMessage: vi.fn() };
    say({ eventName: 'GetCurrentTabId' }, { ports: [port as unknown as MessagePort] });
    await vi.waitFor(() => expect(port.postMessage).toHaveBeenCalledWith('tab'));
  });
});

describe('checkLogin', () => {
  const withAnswer = (answers: Record<string, unknown>) => {
    const asked: [target: string, data: any, timeout: number][] = [];
    const postMessageToMain = (target: string, data: unknown, timeout: number) => {
      asked.push([target, data, timeout]);
      return Promise.resolve(answers[target]);
    };
    Object.assign(window, { HxApi: { postMessageToMain, logger: { takes: () => false, emit: () => {} } } });
    return asked;
  };

  it('is done at once when somebody is logged in', async () => {
    const asked = withAnswer({ 'COMMON_VIEW:GetUserInfo': { ut: 'T' } });
    await expect(checkLogin()).resolves.toEqual({ ut: 'T' });
    expect(asked).toHaveLength(1);
  });

  it.each([
    ['success', { ut: 'T' }, true],
    ['success', { ut: '' }, false],
    [undefined, { ut: 'T' }, false],
  ])('asks for the login and takes a message with status %s', async (status, data, isLogin) => {
    const asked = withAnswer({});
    const login = checkLogin();
    const done = isLogin ? expect(login).resolves.toEqual(data) : expect(login).rejects.toThrow('Login fail: ');
    await vi.waitFor(() => expect(asked).toHaveLength(2));
    expect(asked[1][2], 'signing in takes its time').toBe(0);
    say({ eventName: asked[1][1].loginKey, status, data });
    await done;
  });

  it('rejects when the user closes the login', async () => {
    const asked = withAnswer({});
    const login = expect(checkLogin()).rejects.toThrow('Login closed');
    await vi.waitFor(() => expect(asked).toHaveLength(2));
    say({ type: 'close-passport-login-modal', reason: 'click-close-btn' });
    await login;
  });
});
