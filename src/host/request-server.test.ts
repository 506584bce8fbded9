import { expect, it, vi } from 'vitest';
import { RequestServer, type RequestContext } from './request-server';

const context: RequestContext = { viewId: 'home', viewName: 'home', send: () => {}, onGone: () => {} };

it('answers a type by its table, and nothing for one that it lacks', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const server = new RequestServer();
  server.registerHandler('double', (_, value: number) => value * 2);
  server.registerSyncHandler('half', (_, value: number) => value / 2);
  expect(await server.handle(context, 'IPCServer', [{ type: 'double', payload: 4 }])).toBe(8);
  expect(await server.handleSync(context, 'IPCServerSync', [{ type: 'half', payload: 4 }])).toBe(2);
  expect(await server.handle(context, 'IPCServer', [{ type: 'half', payload: 4 }])).toBeUndefined();
  expect(warn).toHaveBeenCalledWith('IPCServer: No handler for type: half');
  warn.mockRestore();
});

it('passes a handler’s failure on, but to no page that stands still for the answer', async () => {
  const server = new RequestServer();
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  server.registerSyncHandler('fail', () => Promise.reject(new Error('no window')));
  expect(await server.handleSync(context, 'IPCServerSync', [{ type: 'fail' }])).toBeUndefined();
  expect(error).toHaveBeenCalledOnce();
  error.mockRestore();
  server.injectIPCHandler({ RECOVER_KVQ: () => Promise.reject(new Error('no machine')) });
  await expect(server.handle(context, 'RECOVER_KVQ', [])).rejects.toThrow('no machine');
  await expect(server.handle(context, 'unknown', [])).rejects.toThrow('unknown');
});
