// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { EventManager, ofWebPage } from './event-manager';
import { registerMessageFrame } from './message-senders';

/**
 * With the window itself as source, a message counts as coming from 'view'. Tests override source
 * and origin to speak as somebody else.
 */
const say = (data: unknown, extra: Partial<MessageEventInit> = {}) =>
  window.dispatchEvent(new MessageEvent('message', { data, source: window, ...extra } as MessageEventInit));

// Removes the listener and drops the instance; otherwise handlers of an earlier test would answer
// in the next one.
afterEach(() => EventManager.getInstance().dispose());

it('dispatches by the first name and answers on the port', async () => {
  const handler = vi.fn((data: { value: number }) => data.value + 1);
  EventManager.getInstance().registerActionHandler('add', handler);
  EventManager.getInstance().registerActionHandler('other', () => 0);
  const port = { postMessage: vi.fn() };
  // "action" goes before "type" in the default key, so 'add' runs and answers 1 + 1 = 2.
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
  // No waiting is needed: the dispatcher calls its handlers before its first pause, so a wrong
  // call would already show.
  expect(handler).not.toHaveBeenCalled();
});

it('hears a web page that is shown only where a line says so', () => {
  const [login, command] = [vi.fn(), vi.fn()];
  EventManager.getInstance().registerActionHandlers({ LoginResult: login, webCommandOpenImage: ofWebPage(command) });
  const frame = {} as Window;
  const forget = registerMessageFrame(() => frame, 'https://designs.example');
  // Each name is sent twice, by the frame and by the window. Each handler admits one kind of
  // sender, so two of the four messages are dropped.
  for (const eventName of ['LoginResult', 'webCommandOpenImage']) {
    say({ eventName }, { source: frame, origin: 'https://designs.example' });
    say({ eventName });
  }
  // Disposing the manager doesn't undo the frame's registration, so that is done here.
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
  // The handler registered last gives the answer; the rejection of the first is only logged.
  await vi.waitFor(() => expect(port.postMessage).toHaveBeenCalledWith('tab'));
});
