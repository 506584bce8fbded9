// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EventManager } from '@/platform/event-manager';
import { registerMessageFrame } from '@/platform/message-senders';
import { getMessageName } from '@/platform/web-commands';
import { createMessageTable } from './message-table';
import { useEmbedPageStore } from './stores/embed-page-store';

const PAGE = 'https://designs.example';
const frame = {} as Window;
vi.mock('@/platform/services/service-settings', async original => ({
  ...(await original<object>()),
  isMakerPage: (origin: string) => origin === PAGE,
}));
const postMessageToMain = vi.fn((..._: unknown[]) => Promise.resolve(undefined));
let forgetFrame = () => {};

const say = (data: object, origin = PAGE) =>
  window.dispatchEvent(new MessageEvent('message', { data, source: frame, origin } as MessageEventInit));
const sent = () => postMessageToMain.mock.calls.map(([target]) => target);

beforeEach(() => {
  postMessageToMain.mockClear();
  Object.assign(window, { HxApi: { postMessageToMain, logger: { takes: () => false, emit: () => {} } } });
  setActivePinia(createPinia());
  useEmbedPageStore().openEmbedPage(`${PAGE}/all`);
  EventManager.getInstance(getMessageName).registerActionHandlers(createMessageTable());
});

afterEach(() => {
  forgetFrame();
  EventManager.getInstance().dispose();
  Reflect.deleteProperty(window, 'HxApi');
});

it('opens the named design that the web page asks for', async () => {
  forgetFrame = registerMessageFrame(() => frame, PAGE);
  say({ type: 'webCommandOpenProject', name: 'Lamp', url: `${PAGE}/lamp.kvx` });
  await vi.waitFor(() => expect(sent()).toContain('COMMON_VIEW:PrepareAddNewTab'));
  const request = postMessageToMain.mock.lastCall?.[1] as { serializedUrl: string };
  expect(JSON.parse(request.serializedUrl)).toMatchObject({ name: 'Lamp', path: `${PAGE}/lamp.kvx` });
});

it('signs out only for a page of the maker that is shown', () => {
  const other = 'https://elsewhere.example';
  forgetFrame = registerMessageFrame(() => frame, other);
  say({ action: 'qarro-logout' }, other);
  expect(sent()).toEqual([]);
  forgetFrame();
  forgetFrame = registerMessageFrame(() => frame, PAGE);
  say({ action: 'qarro-logout' });
  expect(sent()).toEqual(['COMMON_VIEW:Logout']);
  forgetFrame();
  forgetFrame = registerMessageFrame(() => frame, other);
  useEmbedPageStore().openEmbedPage(`${other}/all`);
  say({ action: 'qarro-logout' }, other);
  expect(sent()).toHaveLength(1);
});
