/** A store's members, read when they are asked for: a page has its stores only once it has begun. */
export const lazily = <Members extends object>(store: () => Members): Members =>
  new Proxy({} as Members, { get: (_target, name) => Reflect.get(store(), name) as unknown });
