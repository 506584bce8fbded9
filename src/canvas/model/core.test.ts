/*
 * Checks the service container, the global config, the multi-maps, placed bounds and the plugin
 * messenger. The container and the config are shared objects, so what one test writes there is
 * still set for the tests after it.
 */
import EventEmitter from 'eventemitter3';
import { describe, expect, it, vi } from 'vitest';
import { Matrix } from '@/geometry/matrix';
import { DIContainer, GlobalCanvasConfig, SKIA_BOOL_WORKER, updateGlobalConfig } from './core';
import { ListMultiMap, SetMultiMap } from './multi-map';
import { MatrixBounds } from './matrix-bounds';
import { PluginMessenger } from './plugin-messenger';

describe('DIContainer', () => {
  it('makes singletons once, until they are cleared', () => {
    const services = DIContainer.getInstance();
    expect(() => services.resolve('nobody')).toThrow('Service not found: nobody');
    services.register(SKIA_BOOL_WORKER, class {}, { isSingleton: true });
    const service = services.resolve(SKIA_BOOL_WORKER);
    expect(services.resolve(SKIA_BOOL_WORKER)).toBe(service);
    // Clearing drops the finished instances but not the registration: the next call makes a new
    // object.
    services.clearInstances();
    expect(services.resolve(SKIA_BOOL_WORKER)).not.toBe(service);
  });
});

it('tells of the fill switch only when it is written itself', () => {
  const listener = vi.fn();
  GlobalCanvasConfig.on('ENABLE_FILL', listener);
  // Changes the value without an event; the direct write further down is what fires it.
  updateGlobalConfig({ enableFill: false });
  expect([GlobalCanvasConfig.enableFill, listener.mock.calls.length]).toEqual([false, 0]);
  GlobalCanvasConfig.enableFill = true;
  expect(listener).toHaveBeenCalledWith(true);
});

describe.each([
  ['list', () => new ListMultiMap<string, string>()],
  ['set', () => new SetMultiMap<string, string>()],
])('multi-map of a %s', (_name, make) => {
  it('holds one value as it is and more as a collection', () => {
    const map = make();
    // The second "b" under "k" is not counted in either kind, which leaves two values there and
    // one under "l".
    map.add('k', 'a').add('k', 'b').add('k', 'b').add('l', 'c');
    expect([map.size, [...map], [...map.getKey('k')]]).toEqual([3, ['a', 'b', 'c'], ['a', 'b']]);
    // The order inside the array matters: once "b" is deleted, the inner map holds the bare "a"
    // instead of a collection.
    expect([map.delete('k', 'b'), map.map.get('k'), map.delete('k', 'x')]).toEqual([true, 'a', false]);
    expect([map.delete('k', 'a'), map.hasKey('k'), [...map.getKey('k')]]).toEqual([true, false, []]);
  });
});

it('measures a placed box and finds points on its edge', () => {
  // Turned by 45 degrees, the corner (0, 10) lands at x = -10 · sin 45° = -7.071 and (10, 0) at
  // 7.071.
  const bounds = new MatrixBounds({ minX: 0, minY: 0, maxX: 10, maxY: 10 }, new Matrix().rotate(Math.PI / 4));
  expect(bounds.getMatrixBounds().minX).toBeCloseTo(-7.071, 3);
  expect(bounds.getMatrixBounds().maxX).toBeCloseTo(7.071, 3);
  // The point lies 0.0005 outside the box, within the tolerance.
  expect(new MatrixBounds({ minX: 0, minY: 0, maxX: 10, maxY: 10 }).contains({ x: 10.0005, y: 5 })).toBe(true);
});

it('hears only the answer to its own message', () => {
  const emitter = new EventEmitter();
  // Answers while `post` is still running, which lets it return the result directly. The foreign
  // answer comes first to show that it is passed over.
  emitter.on('to-main', ({ eventName }) => {
    emitter.emit('to-plugin', { eventName: 'OTHER', result: 1 });
    emitter.emit('to-plugin', { eventName, result: 2 });
  });
  const messenger = new PluginMessenger(emitter, 'to-main', 'to-plugin');
  expect(messenger.post({ eventName: 'ASK' }, { needReply: true })).toBe(2);
  expect(messenger.post({ eventName: 'ASK' })).toBeUndefined();
  expect(emitter.listenerCount('to-plugin')).toBe(0);
});
