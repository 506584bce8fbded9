import { reactive } from 'vue';
import type { FieldSpec } from './built-in-fields';

/** Which groups are folded, by their place in the form: it holds for whatever is selected next. */
const states = reactive<Record<string, boolean>>({});

const useCollapsable = () => ({
  updateCollapsableState(path: string, isFolded: boolean): void {
    states[path] = isFolded;
  },
  getCollapsableState: (path: string): boolean | undefined => states[path],
});

/** Lets every foldable group remember its state. */
export function rememberFolding(fields: readonly FieldSpec[], parent = ''): FieldSpec[] {
  const { getCollapsableState, updateCollapsableState } = useCollapsable();
  let count = 0;
  return fields.map((field, index) => {
    const path = field.collapsable ? `${parent}${count++}` : `${parent}-${index}`;
    const childs = field.childs && rememberFolding(field.childs, `${path}.`);
    if (!field.collapsable) return childs ? { ...field, childs } : field;
    return {
      ...field,
      childs,
      currentCollapseState: getCollapsableState(path) ?? field.defaultCollapseState,
      onCollapseStateChange: (isFolded: boolean) => updateCollapsableState(path, isFolded),
    };
  });
}
