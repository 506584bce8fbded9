import { reactive, watch } from 'vue';

export interface ActionOption {
  key?: string;
  label?: string;
  icon?: string;
  disabled?: boolean;
  /** In place of the widget's own. */
  loading?: boolean;
  tips?: Record<string, any>;
  type?: string;
  widgetAttrs?: Record<string, any>;
  handler?: (key: string) => unknown;
}

export const keyOf = ({ key, label, icon }: ActionOption): string => key ?? `${label ?? ''}${icon ?? ''}`;

/** Runs actions and knows which are still busy. */
export function useActions(options: () => ActionOption[]) {
  const running = reactive(new Set<string>());
  watch(options, () => running.clear());
  const isBusy = (option?: ActionOption): boolean => Boolean(option && (option.loading ?? running.has(keyOf(option))));

  async function run(option: ActionOption): Promise<void> {
    const key = keyOf(option);
    const result = option.handler?.(key);
    if (!(result instanceof Promise)) return;
    running.add(key);
    try {
      await result;
    } catch (error) {
      console.error(error);
    } finally {
      running.delete(key);
    }
  }
  return { isBusy, run };
}
