/** Key of the service that computes boolean path operations: `bool({op, pathInfos})`. */
export const SKIA_BOOL_WORKER = 'skiaBoolHandle';

type ServiceClass<T = any> = new (...args: any[]) => T;

/** Hands services of the page to the canvas, which doesn't know them. */
export class DIContainer {
  static #instance: DIContainer | undefined;

  readonly services = new Map<string, { constructor: ServiceClass; options: { isSingleton: boolean } }>();
  readonly instances = new Map<string, unknown>();

  static getInstance(): DIContainer {
    return (this.#instance ??= new DIContainer());
  }

  /** A singleton that was already made for the key stays until `clearInstances`. */
  register(key: string, constructor: ServiceClass, options = { isSingleton: false }): void {
    this.services.set(key, { constructor, options });
  }

  resolve<T = any>(key: string, ...args: unknown[]): T {
    const service = this.services.get(key);
    if (!service) throw new Error(`Service not found: ${key}`);
    if (!service.options.isSingleton) return new service.constructor(...args);
    if (!this.instances.has(key)) this.instances.set(key, new service.constructor(...args));
    return this.instances.get(key) as T;
  }

  clearInstances(): void {
    this.instances.clear();
  }
}
