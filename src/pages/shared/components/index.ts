export { default as AsideTrigger } from './aside-trigger.vue';
export { default as DragDropFile } from './drag-drop-file.vue';
export { default as EmbedPage } from './embed-page.vue';
export { default as NetWorkError } from './net-work-error.vue';
export { default as UseImage } from './use-image.vue';
