export { default as ActionView } from './action-view.vue';
export { default as DropdownTooltip } from './dropdown-tooltip.vue';
export { default as IconButton } from './icon-button.vue';
export { renderMenuOption } from './menu-option';
export { default as TooltipsGroup } from './tooltips-group.vue';
export type { Action } from './types';
