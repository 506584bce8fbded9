import { isPlainObject, set } from 'lodash-es';

interface Step {
  name: string;
  [member: string]: any;
}

type Leaves = Map<string, unknown>;

const isEmpty = (value?: object | null) => !value || Object.keys(value).length === 0;

/** Merges the steps that a device extension describes with the job screens' own. */
export class CalculateSteps {
  defaultProps: Record<string, unknown> = {};

  /** The extension's steps in their order, each over the base step of its name; without any, the base steps. */
  doCalculate<Item extends Step>(base: Item[], overrides: Item[] = []): Item[] {
    if (overrides.length === 0) return base;
    return overrides.map(override =>
      this.calculateStep(
        override,
        base.find(({ name }) => name === override.name),
      ),
    );
  }

  calculateStep<Item extends Step>(override: Item, base?: Item | null): Item {
    const target = targetOf(override, base);
    const leaves = this.flatten(override ?? {});
    for (const [path, leaf] of this.flatten(base ?? {})) {
      const own = leaves.get(path);
      if (typeof own === 'function' && typeof leaf === 'function') leaves.set(path, chain(leaf, own));
      else if (own === undefined) leaves.set(path, leaf);
    }
    for (const [path, leaf] of leaves) set(target, path.split('\n'), leaf);
    return target;
  }

  private flatten(value: object, prefix = '', leaves: Leaves = new Map()): Leaves {
    for (const [key, member] of Object.entries(value)) {
      const item: unknown = key === 'props' ? { ...this.defaultProps, ...(member as object) } : member;
      if (key !== 'component' && isPlainObject(item)) this.flatten(item as object, `${prefix}${key}\n`, leaves);
      else leaves.set(prefix + key, item);
    }
    return leaves;
  }
}

/** Where only one has anything, that itself is filled. */
function targetOf<Item extends Step>(override: Item, base?: Item | null): Item {
  if (!base || isEmpty(base)) return override;
  return isEmpty(override) ? base : ({} as Item);
}

/** Calls the first function, then the second, with the same arguments. */
const chain = (first: Function, second: Function) =>
  function (this: unknown, ...args: unknown[]): unknown {
    first.apply(this, args);
    return second.apply(this, args) as unknown;
  };
