import Schema from 'async-validator';
import { inject, onBeforeUnmount, provide } from 'vue';
import type { InjectionKey } from 'vue';
import { labelText } from '../translate';
import type { FormRules, FormValues, FormWarnings, ValidityListener } from './types';

// The form reports what is wrong itself.
Schema.warning = () => {};

type Register = (name: string, listener: ValidityListener) => () => void;

const registerKey: InjectionKey<Register> = Symbol('form-item-register');

/** Checks a form's values by its rules and tells the items concerned. */
export function provideValidation(source: { values?: FormValues; rules?: FormRules }) {
  const listeners = new Map<string, Set<ValidityListener>>();
  provide(registerKey, (name, listener) => {
    const own = listeners.get(name) ?? new Set();
    listeners.set(name, own.add(listener));
    return () => own.delete(listener);
  });
  const tell: (name: string, ...state: Parameters<ValidityListener>) => void = (name, ...state) =>
    listeners.get(name)?.forEach(listener => listener(...state));

  async function check(name: string): Promise<unknown> {
    const rules = source.rules?.[name] ?? [];
    const values = { ...source.values };
    for (const rule of rules) if (rule.field) values[name] = source.values?.[rule.field];

    const plainRules = rules.map(({ message: _message, field: _field, ...rule }) => rule);
    try {
      // The rules of one item never concern the others, whose values their validators may still read.
      await new Schema({ [name]: plainRules }).validate(values);
      tell(name, true);
      return undefined;
    } catch (error) {
      console.error(error);
      const message = rules[0]?.message;
      tell(name, false, typeof message === 'function' ? message() : labelText(message));
      return error;
    }
  }

  return {
    async validate(): Promise<FormWarnings> {
      for (const name of Object.keys(source.rules ?? {})) {
        const error = await check(name);
        if (error) return { warnings: [[error]] };
      }
      return {};
    },
    async validateField(name: string): Promise<FormWarnings> {
      const error = source.rules?.[name] ? await check(name) : undefined;
      return error ? { warnings: [[error]] } : {};
    },
    async validateAll(): Promise<FormWarnings> {
      await Promise.all(Object.keys(source.rules ?? {}).map(check));
      return {};
    },
  };
}

/** Registers an item with the form around it; call the result again when the item changes its name. */
export function useValidity(listener: ValidityListener): (name?: string) => void {
  const register = inject(registerKey, undefined);
  let unregister: (() => void) | undefined;
  onBeforeUnmount(() => unregister?.());
  return name => {
    unregister?.();
    unregister = name ? register?.(name, listener) : undefined;
  };
}
