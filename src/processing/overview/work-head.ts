import type { Values } from '@/project/device-extension';
import { translate } from '@/texts';

export type WorkHead = string | { name: string; options: { label: string; value: unknown }[] };

/** Which tool does it, in words. */
export function workHeadText(heads: readonly WorkHead[], value: Values): string {
  const labels = heads.map(head => {
    if (head === 'brushSelectGroup') {
      const brush = value.brushData as { office?: boolean; colorName?: string; label?: string } | undefined;
      return (brush?.office ? translate(brush.colorName ?? '') : brush?.label) ?? '';
    }
    if (typeof head === 'string') return '';
    const option = head.options.find(candidate => candidate.value === value[head.name]);
    return option ? translate(option.label) : '';
  });
  return labels.filter(Boolean).join('-');
}
