/*
 * Exercises `RequestServer` with a stub page context: how requests are looked up by type, where
 * failures surface, and how a message reaches its listeners.
 */
import { expect, it, vi } from 'vitest';
import { SHELL_CHANNELS } from '@/protocol/channels';
import { RequestServer, type RequestContext } from './request-server';

const context: RequestContext = { viewId: 'home', viewName: 'home', send: () => {}, onGone: () => {} };

it('answers a type by its table, and nothing for one that it lacks', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const server = new RequestServer();
  const bounds = { x: 0, y: 0, width: 800, height: 600 };
  server.registerHandler('PATH_OF_FILE', (_, name) => `/tmp/${name}`);
  server.registerSyncHandler('getMainWinBounds', () => bounds);
  expect(await server.handle(context, 'IPCServer', [{ type: 'PATH_OF_FILE', payload: 'a' }])).toBe('/tmp/a');
  expect(await server.handleSync(context, 'IPCServerSync', [{ type: 'getMainWinBounds' }])).toBe(bounds);
  // This type is registered only in the synchronous table, which `IPCServer` doesn't consult, so
  // the answer is undefined and a warning is logged.
  expect(await server.handle(context, 'IPCServer', [{ type: 'getMainWinBounds' }])).toBeUndefined();
  expect(warn).toHaveBeenCalledWith('IPCServer: No handler for type: getMainWinBounds');
  warn.mockRestore();
});

it('passes a handler’s failure on, but to no page that stands still for the answer', async () => {
  const server = new RequestServer();
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  server.registerSyncHandler('getMainWinBounds', () => Promise.reject(new Error('no window')));
  // The synchronous entry catches the rejection and logs it, so the page gets undefined.
  expect(await server.handleSync(context, 'IPCServerSync', [{ type: 'getMainWinBounds' }])).toBeUndefined();
  expect(error).toHaveBeenCalledOnce();
  error.mockRestore();
  server.injectIPCHandler({ RECOVER_KVQ: () => Promise.reject(new Error('no machine')) });
  // A channel of its own has no such catch, so the rejection reaches the caller.
  await expect(server.handle(context, 'RECOVER_KVQ', [])).rejects.toThrow('no machine');
  // With neither a handler nor a listener, `handle` throws an error that names the channel.
  await expect(server.handle(context, 'unknown', [])).rejects.toThrow('unknown');
});

it('tells every listener at once, whatever the others do with the message', () => {
  const server = new RequestServer();
  const hear = vi.fn();
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // A listener that never finishes; awaiting the listeners one after another would never get to
  // the later ones.
  server.on(SHELL_CHANNELS.MAIN_WINDOW_LOADED, () => new Promise(() => {}));
  server.on(SHELL_CHANNELS.MAIN_WINDOW_LOADED, () => {
    throw new Error('no ports');
  });
  server.on(SHELL_CHANNELS.MAIN_WINDOW_LOADED, hear);
  // Not awaited, since the first listener keeps this promise pending for good. Each listener is
  // started before the call returns, so `hear` can be checked right away.
  void server.handleMessage(context, SHELL_CHANNELS.MAIN_WINDOW_LOADED, []);
  expect(hear).toHaveBeenCalledOnce();
  error.mockRestore();
});
