/*
 * Checks that a bulk update changes the shared configuration without telling listeners, while
 * writing through the setter stores the value and emits it.
 */
import { expect, it, vi } from 'vitest';
import { GlobalCanvasConfig, updateGlobalConfig } from './global-config';

it('tells of the fill switch only when it is written itself', () => {
  const listener = vi.fn();
  GlobalCanvasConfig.on('ENABLE_FILL', listener);
  updateGlobalConfig({ enableFill: false });
  expect([GlobalCanvasConfig.enableFill, listener.mock.calls.length]).toEqual([false, 0]);
  GlobalCanvasConfig.enableFill = true;
  expect(listener).toHaveBeenCalledWith(true);
});
