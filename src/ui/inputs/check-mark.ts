import { Fragment, h, isVNode } from 'vue';
import type { VNode } from 'vue';
import { compareFully } from '../compare-fully';
import { SvgIcon } from '../icons';

export const getCheckIconPropsDefaults = () => ({ name: 'common-checkmark', size: '16px', color: '#1A1A1E' });

/** Puts the kit's check mark into the chosen row of a select's menu. */
export function replaceSelectCheckMark(node: VNode, iconProps?: Record<string, unknown>): void {
  if (!String(node.props?.class ?? '').includes('--show-checkmark')) return;
  try {
    const [content] = node.children as VNode[];
    const [first] = content.children as VNode[];
    const hasFragment = isVNode(first) && first.type === Fragment && content.children!.length === 1;
    const holder = hasFragment ? first : content;
    const mark = h(SvgIcon, { ...getCheckIconPropsDefaults(), ...iconProps });
    (holder.children as VNode[])[1] = h('div', { class: 'x-select-option__checkmark' }, [mark]);
    for (const changed of [holder, content, node]) compareFully(changed);
  } catch (error) {
    // The library builds its rows otherwise now, and its own mark stays.
    console.error(error);
  }
}
