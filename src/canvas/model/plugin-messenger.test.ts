import EventEmitter from 'eventemitter3';
import { expect, it } from 'vitest';
import { PluginMessenger } from './plugin-messenger';

it('hears only the answer to its own message', () => {
  const emitter = new EventEmitter();
  emitter.on('to-main', ({ eventName }) => {
    emitter.emit('to-plugin', { eventName: 'OTHER', result: 1 });
    emitter.emit('to-plugin', { eventName, result: 2 });
  });
  const messenger = new PluginMessenger(emitter, 'to-main', 'to-plugin');
  expect(messenger.post({ eventName: 'ASK' }, { needReply: true })).toBe(2);
  expect(messenger.post({ eventName: 'ASK' })).toBeUndefined();
  expect(emitter.listenerCount('to-plugin')).toBe(0);
});
