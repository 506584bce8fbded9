/*
 * Checks that an unknown key throws, that a singleton key gives the same object twice, and that a
 * new one is made after the instances are cleared.
 */
import { expect, it } from 'vitest';
import { DIContainer, SKIA_BOOL_WORKER } from './services';

it('makes singletons once, until they are cleared', () => {
  const services = DIContainer.getInstance();
  expect(() => services.resolve('nobody')).toThrow('Service not found: nobody');
  services.register(SKIA_BOOL_WORKER, class {}, { isSingleton: true });
  const service = services.resolve(SKIA_BOOL_WORKER);
  expect(services.resolve(SKIA_BOOL_WORKER)).toBe(service);
  services.clearInstances();
  expect(services.resolve(SKIA_BOOL_WORKER)).not.toBe(service);
});
