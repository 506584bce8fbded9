import { Fragment, h, isVNode } from 'vue';
import type { VNode } from 'vue';
import { SvgIcon } from '../icons';

export const getCheckIconPropsDefaults = () => ({ name: 'common-checkmark', size: '16px', color: '#1A1A1E' });

/** Puts the kit's check mark into the chosen row of a select's menu. */
export function replaceSelectCheckMark(node: VNode, iconProps?: Record<string, unknown>): void {
  try {
    if (!String(node.props?.class ?? '').includes('--show-checkmark')) return;
    const content = (node.children as VNode[])[0];
    let parts = content.children as VNode[];
    if (parts.length === 1 && isVNode(parts[0]) && parts[0].type === Fragment) {
      (parts[0] as any).dynamicChildren = null;
      parts = parts[0].children as VNode[];
    }
    parts[1] = h('div', { class: 'x-select-option__checkmark' }, [
      h(SvgIcon, { ...getCheckIconPropsDefaults(), ...iconProps }),
    ]);
    (content as any).dynamicChildren = null;
    (node as any).dynamicChildren = null;
  } catch (error) {
    console.error(error);
  }
}
