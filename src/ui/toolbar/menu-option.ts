import { NTooltip } from 'naive-ui';
import { cloneVNode, Fragment, h, isVNode } from 'vue';
import type { VNode } from 'vue';
import { compareFully } from '../compare-fully';
import { SvgIcon } from '../icons';
import type { MenuOption } from './types';

const childrenOf = (node: VNode | undefined): VNode[] =>
  Array.isArray(node?.children) ? (node.children.filter(isVNode) as VNode[]) : [];

/** Steps through fragments that hold a single node. */
function unwrap(node: VNode | undefined): VNode | undefined {
  let inner = node;
  while (inner?.type === Fragment && childrenOf(inner).length === 1) inner = childrenOf(inner)[0];
  return inner;
}

/** Replaces the part of a menu entry (prefix, label, suffix) at `index` by what `draw` makes of it. */
function replacePart(node: VNode, index: number, draw: (part: VNode) => VNode): void {
  const entry = unwrap(childrenOf(node)[0]);
  const part = childrenOf(entry)[index];
  if (!entry || !part || !Array.isArray(entry.children)) return;
  entry.children[entry.children.indexOf(part)] = draw(part);
  compareFully(entry);
  compareFully(node);
}

const isEmpty = (part: VNode) => !childrenOf(part).some(child => typeof child.type !== 'symbol');

/** Draws the kit's arrow in a menu entry that opens a sub-menu. */
export function updateRightArrowNode(node: VNode, option: MenuOption): void {
  if (!option.children) return;
  replacePart(node, 2, part =>
    isEmpty(part)
      ? part
      : h('div', part.props, [
          h(SvgIcon, { name: 'common-arrow-right', style: { fontSize: '16px', color: 'var(--color-text-3)' } }),
        ]),
  );
}

/** Draws the option's suffix, usually a shortcut, at the right end of its menu entry. */
export function updateSuffixNode(node: VNode, option: MenuOption): void {
  if (!option.suffix) return;
  replacePart(node, 2, part =>
    isEmpty(part)
      ? h(
          'div',
          {
            ...part.props,
            style: {
              flexGrow: 1,
              // Beside entries with a sub-menu the library leaves room for an arrow alone.
              width: 'auto',
              whiteSpace: 'nowrap',
              marginLeft: '24px',
              paddingRight: '12px',
              textAlign: 'right',
              color: 'var(--color-text-2)',
              fontSize: 'var(--font-size-s)',
            },
          },
          option.suffix,
        )
      : part,
  );
}

export function renderMenuOption({ node, option }: { node: VNode; option: MenuOption }): VNode {
  updateRightArrowNode(node, option);
  updateSuffixNode(node, option);
  const entry = option.id ? cloneVNode(node, { id: option.id }) : node;
  const content = option.tooltip?.content;
  if (!content) return entry;
  return h(
    NTooltip,
    {
      ...(typeof option.tooltipShow === 'boolean' ? { show: option.tooltipShow } : { trigger: 'hover' as const }),
      keepAliveOnHover: false,
      placement: (option.tooltip?.placement as 'top') ?? 'top',
      style: { width: 'max-content', padding: '8px 14px', margin: '10px', maxWidth: '296px' },
    },
    { trigger: () => entry, default: () => content },
  );
}
