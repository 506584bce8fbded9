export { default as ContextMenu } from './context-menu.vue';
export { default as MenuItem } from './menu-item.vue';
export { isRowLocked, isRowVisible, nameOfRow, type ObjectRow } from './object-row';
export { default as SubContextMenu } from './sub-context-menu.vue';
