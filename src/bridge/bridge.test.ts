// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { LOG_CHANNELS } from '@/protocol/channels';
import type { FilterConfig } from './types';

const transport = vi.hoisted(() => {
  const listeners = new Map<string, (event: object, ...args: unknown[]) => void>();
  return {
    listeners,
    environment: { appDataPath: '/data', platform: 'linux', arch: 'x64' },
    invoke: vi.fn(),
    invokeAny: vi.fn(),
    post: vi.fn(),
    sendSync: vi.fn(),
    on: (channel: string, listener: () => void) => listeners.set(channel, listener),
    off: vi.fn(),
    localFileUrl: String,
  };
});
vi.mock('./transport', () => transport);

const { logger } = await import('./logger');
const { postMessageToMain, relayHostMessages } = await import('./messages');
const { collectEntries } = await import('./system');
const { dialogs } = await import('./files/dialogs');
const { fileHelper } = await import('./files/file-helper');

const hear = (channel: string, ...args: unknown[]) => transport.listeners.get(channel)!({ ports: [] }, ...args);
const written = () =>
  transport.post.mock.calls.filter(([channel]) => channel === LOG_CHANNELS.WRITE).map(call => call.slice(2));
beforeEach(() => vi.clearAllMocks());

describe('the logger', () => {
  const setFilter = (config: FilterConfig | null) => hear(LOG_CHANNELS.LOG_FILTER_REGEX_CHANGED, config);

  it('writes only what matches the filter, each time', () => {
    setFilter({ source: 'error', flags: 'gi' });
    for (let line = 0; line < 10; line++) logger.emit('info', 'an Error');
    logger.emit('info', 'all well');
    logger.emit('warn', 'a record', { cause: 'error 5' });
    expect(written()).toHaveLength(11);
    setFilter(null);
    logger.emit('info', 'all well');
    expect(written()).toHaveLength(12);
  });

  it('sends only lines that the log takes, and hears when that changes', () => {
    const writeAll = () => {
      vi.clearAllMocks();
      for (const level of ['error', 'warn', 'info', 'log', 'debug']) logger.emit(level, 'x');
      return written().map(([level]) => level);
    };
    hear(LOG_CHANNELS.LEVEL_CHANGED, 'info');
    expect(writeAll()).toEqual(['error', 'warn', 'info', 'log']);
    hear(LOG_CHANNELS.LEVEL_CHANGED, 'error');
    expect(writeAll()).toEqual(['error']);
    hear(LOG_CHANNELS.LEVEL_CHANGED, 'debug');
    expect(writeAll()).toHaveLength(5);
  });

  it('writes nothing under another name than a level', () => {
    logger.emit('toString', 'x');
    logger.emit('size', 'x');
    expect(written()).toEqual([]);
  });

  it('writes as text what can’t be sent, and never throws', () => {
    transport.post.mockImplementationOnce(() => {
      throw new TypeError('A function can’t be sent.');
    });
    logger.emit('log', { a: 1, run: () => {} });
    expect(written().at(-1)).toEqual(['log', ['{"a":1}']]);
  });

  it('gives answers in the order of the questions', async () => {
    const sizes = Promise.all([logger.size(), logger.size()]);
    hear(LOG_CHANNELS.REPLY_SIZE, 1);
    hear(LOG_CHANNELS.REPLY_SIZE, 2);
    expect(await sizes).toEqual([1, 2]);
  });
});

it('has saved a file when the disk that was chosen has room for one of it, but not for two', async () => {
  const sizes: Record<string, number> = { '/data/job.gc': 900, '/stick/job.gc': 900 };
  transport.invoke.mockImplementation(async (channel: string, operation?: string, path?: string) => {
    if (channel === 'OPEN_SAVE_DIALOG') return { canceled: false, filePath: '/stick/job.gc' };
    if (operation === 'copy') throw new Error('ENOSPC');
    return { size: sizes[path!] };
  });
  const saved = () => dialogs.saveLargeFile('/data/job.gc', 'job.gc', true, { saveAs: true });
  expect(await saved()).toBe('/stick/job.gc');
  sizes['/stick/job.gc'] = 500;
  await expect(saved()).rejects.toThrow('ENOSPC');
});

it('gives a file no name that another one has, also where only upper and lower case differ', async () => {
  const rename = async (...names: string[]) => {
    transport.invoke.mockImplementation(async (_, operation) => (operation === 'list' ? names : true));
    return fileHelper.rename('/home/plan.kvx', 'Plan');
  };
  expect(await rename('plan.kvx')).toBe('/home/Plan.kvx');
  await expect(rename('plan.kvx', 'Plan.kvx')).rejects.toThrow('exists already');
});

it('exports whole entries of a log', () => {
  const entry = (text: string) => `[2026-01-02 03:04:05.678] [info] ${text}`;
  const log = ['error before all', entry('one'), 'more', 'an error', entry('two'), entry('error three')];
  const { add, end } = collectEntries(/error/);
  log.forEach(add);
  expect(end()).toEqual([`${entry('one')}\nmore\nan error`, entry('error three')]);
});

describe('messages', () => {
  it.each([
    ['HOME_VIEW:Open', ['SentToHomeView', 'Open', 1, 10_000]],
    ['ALL_PROJECT_VIEW:a:b', ['SentToAllProjectView', 'a:b', 1, 10_000]],
    ['MAIN_PROCESS:AddNewView', ['AddNewView', 1]],
    ['toString:AddNewView', ['AddNewView', 1]],
  ])('to %s take the right way', (target, call) => {
    void postMessageToMain(target, 1);
    expect(transport.invokeAny.mock.calls).toEqual([call]);
  });

  it('of the host reach the page with their ports', () => {
    relayHostMessages();
    const post = vi.fn();
    vi.stubGlobal('postMessage', post);
    transport.listeners.get('messageFromMain')!({ ports: ['port'] }, { eventName: 'x' });
    expect(post.mock.calls).toEqual([[{ eventName: 'x' }, '*', ['port']]]);
  });
});
