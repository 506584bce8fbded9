// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { checkLogin } from './check-login';

const say = (data: unknown) =>
  window.dispatchEvent(new MessageEvent('message', { data, source: window } as MessageEventInit));

afterEach(() => Reflect.deleteProperty(window, 'HxApi'));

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
