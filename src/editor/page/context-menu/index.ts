export { default as ContextMenu } from './context-menu.vue';
