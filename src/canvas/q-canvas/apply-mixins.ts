type Class = abstract new (...args: any[]) => object;

/** What an object of all these classes at once can do. */
export type AllOf<Mixin extends Class> = (
  Mixin extends abstract new (...args: any[]) => infer Operations ? (operations: Operations) => void : never
) extends (operations: infer All extends object) => void
  ? All
  : never;

/** Copies the operations of some classes onto another one. Two that bring the same name are a mistake. */
export function applyMixins(target: Class, mixins: readonly Class[]): void {
  for (const mixin of mixins)
    for (const [name, descriptor] of Object.entries(Object.getOwnPropertyDescriptors(mixin.prototype))) {
      if (name === 'constructor') continue;
      if (name in target.prototype) throw new Error(`${mixin.name} brings "${name}" a second time.`);
      Object.defineProperty(target.prototype, name, descriptor);
    }
}
