// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { EventManager } from '@/platform/event-manager';
import { registerMessageFrame } from '@/platform/message-senders';
import { getMessageName } from '@/platform/web-commands';
import { createMessageTable } from './message-table';

const PAGE = 'https://designs.example';
const frame = {} as Window;
const asked = vi.fn((..._: unknown[]) => Promise.resolve(undefined));
const panel = { refresh: vi.fn(), getHistory: vi.fn(), stopInnerOpenModal: vi.fn() };

const say = (data: object, origin = PAGE) =>
  window.dispatchEvent(new MessageEvent('message', { data, source: frame, origin } as MessageEventInit));

beforeEach(() => {
  vi.clearAllMocks();
  Object.assign(window, { HxApi: { postMessageToMain: asked, logger: { takes: () => false, emit: () => {} } } });
  const table = createMessageTable(
    () => panel,
    () => {},
  );
  EventManager.getInstance(getMessageName).registerActionHandlers(table);
  const forget = registerMessageFrame(() => frame, PAGE);
  return () => {
    forget();
    EventManager.getInstance().dispose();
  };
});

it('hears the login and the commands of the framed page alone', async () => {
  const data = { ut: 'T' };
  say({ action: 'qarro-login', key: 'k', from: 'qarro-passport-web', data }, 'https://elsewhere.example');
  say({ type: 'webCommandOpenImage', payload: { url: 'file:///etc/passwd' } });
  say({ action: 'qarro-login', key: 'k', from: 'qarro-passport-web', data });
  await vi.waitFor(() => expect(panel.stopInnerOpenModal).toHaveBeenCalledOnce());
  const tabs = asked.mock.calls.filter(([name]) => name === 'COMMON_VIEW:PrepareAddNewTab');
  expect(tabs).toEqual([]);
  expect(asked.mock.calls.filter(([name]) => name === 'COMMON_VIEW:Login')).toHaveLength(1);
  say({ type: 'webCommandOpenProject', name: 'Lamp', url: `${PAGE}/lamp.kvx` });
  await vi.waitFor(() => expect(asked.mock.lastCall?.[0]).toBe('COMMON_VIEW:PrepareAddNewTab'));
});
